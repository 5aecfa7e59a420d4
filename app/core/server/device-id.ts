import { getStoreItem, setStoreItem } from "@/utils/store";

const DEVICE_ID = "DEVICE_ID";

let deviceID = "";

/** Returns the id of this installation, and creates it at the first call. */
export function getDeviceID(): string {
  if (deviceID) return deviceID;
  const stored = getStoreItem(DEVICE_ID);
  deviceID = stored ? String(stored) : crypto.randomUUID();
  if (stored) return deviceID;
  try {
    setStoreItem(DEVICE_ID, deviceID);
  } catch (error) {
    console.warn("The device id could not be saved. It will change at the next start.", error);
  }
  return deviceID;
}
