import * as network from "@/platform/common/network";

export const net = { ...network };
