import { QueryClient } from "@tanstack/react-query";

/** The answers of servers that the window's views share. */
export const MainQueryClient = new QueryClient();

export default MainQueryClient;
