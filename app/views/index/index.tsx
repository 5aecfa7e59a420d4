import { QueryClientProvider } from "@tanstack/react-query";
import { memo } from "react";
import { Router } from "wouter";
import ErrorBoundary from "@/components/error-boundary";
import replaceable from "@/components/replaceable";
import { MainQueryClient } from "@/core/query-client";
import { useHashLocation } from "@/views/common/hash-location";
import AutoReconnectBar from "@/views/main/auto-reconnect-bar";
import AppView from "./app-view";
import WindowControls from "./window-controls";

function Index() {
  return (
    <QueryClientProvider client={MainQueryClient}>
      <Router hook={useHashLocation}>
        <ErrorBoundary>
          <AppView />
        </ErrorBoundary>
        <WindowControls />
        <AutoReconnectBar className="dock-top" />
      </Router>
    </QueryClientProvider>
  );
}

export default replaceable("views/index/Index", memo(Index));
