export { getDeviceID } from "@/core/server/device-id";
