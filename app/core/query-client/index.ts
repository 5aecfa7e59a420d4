import { QueryClient } from "@tanstack/react-query";

/** Cache of server replies, shared by the window's views. */
export const MainQueryClient = new QueryClient();

export default MainQueryClient;
