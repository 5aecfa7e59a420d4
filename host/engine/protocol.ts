/** Types for the parts of the debugging protocol that the host uses. */

export interface TargetInfo {
  targetId: string;
  type: string;
  title: string;
  url: string;
  openerId?: string;
}

export interface Frame {
  id: string;
  parentId?: string;
  url: string;
  urlFragment?: string;
  unreachableUrl?: string;
}

export interface Header {
  name: string;
  value: string;
}

export interface EngineRequest {
  url: string;
  method: string;
  headers: Record<string, string>;
}

export interface PausedRequest {
  requestId: string;
  request: EngineRequest;
  frameId: string;
  resourceType: string;
  /** Set when the request follows a redirect. */
  redirectedRequestId?: string;
  responseErrorReason?: string;
  responseStatusCode?: number;
  responseStatusText?: string;
  responseHeaders?: Header[];
}

export interface EngineCookie {
  name: string;
  value: string;
  domain: string;
  path: string;
  expires: number;
  httpOnly: boolean;
  secure: boolean;
  session: boolean;
  sameSite?: "Strict" | "Lax" | "None";
}

export interface Bounds {
  left?: number;
  top?: number;
  width?: number;
  height?: number;
  windowState?: "normal" | "minimized" | "maximized" | "fullscreen";
}

interface Evaluation {
  result: { value?: unknown; objectId?: string };
  exceptionDetails?: { text: string; exception?: { description?: string; value?: unknown } };
}

type Command<Params = object, Result = object> = { params: Params; result: Result };

export interface Commands {
  "Browser.close": Command;
  "Browser.getVersion": Command<object, { product: string; userAgent: string }>;
  "Browser.getWindowForTarget": Command<
    { targetId?: string },
    { windowId: number; bounds: Bounds }
  >;
  "Browser.setWindowBounds": Command<{ windowId: number; bounds: Bounds }>;
  "Browser.setPermission": Command<{
    origin: string;
    permission: { name: string };
    setting: string;
  }>;
  "Browser.setDownloadBehavior": Command<{
    behavior: string;
    downloadPath?: string;
    eventsEnabled?: boolean;
  }>;
  "Browser.cancelDownload": Command<{ guid: string }>;
  "Target.setAutoAttach": Command<{
    autoAttach: boolean;
    waitForDebuggerOnStart: boolean;
    flatten: boolean;
    filter?: { type?: string; exclude?: boolean }[];
  }>;
  "Target.setDiscoverTargets": Command<{ discover: boolean; filter?: { type?: string }[] }>;
  "Target.closeTarget": Command<{ targetId: string }>;
  "Target.activateTarget": Command<{ targetId: string }>;
  "Target.openDevTools": Command<{ targetId: string; panelId?: string }, { targetId: string }>;
  "Target.detachFromTarget": Command<{ sessionId: string }>;
  "Page.enable": Command;
  "Page.navigate": Command<
    { url: string; frameId?: string },
    { errorText?: string; loaderId?: string; isDownload?: boolean }
  >;
  "Page.addScriptToEvaluateOnNewDocument": Command<{
    source: string;
    worldName?: string;
    runImmediately?: boolean;
  }>;
  "Page.reload": Command<{ ignoreCache?: boolean }>;
  "Page.stopLoading": Command;
  "Page.bringToFront": Command;
  "Page.handleJavaScriptDialog": Command<{ accept: boolean; promptText?: string }>;
  "Page.getNavigationHistory": Command<
    object,
    { currentIndex: number; entries: { id: number; url: string }[] }
  >;
  "Page.captureScreenshot": Command<{ format?: string }, { data: string }>;
  "Page.crash": Command;
  "Page.setInterceptFileChooserDialog": Command<{ enabled: boolean }>;
  "Page.createIsolatedWorld": Command<{ frameId: string }, { executionContextId: number }>;
  "Runtime.enable": Command;
  "Runtime.addBinding": Command<{ name: string; executionContextName?: string }>;
  "Runtime.callFunctionOn": Command<
    {
      objectId: string;
      functionDeclaration: string;
      arguments?: { value: unknown }[];
      returnByValue?: boolean;
    },
    Evaluation
  >;
  "Runtime.runIfWaitingForDebugger": Command;
  "Runtime.evaluate": Command<
    {
      expression: string;
      contextId?: number;
      awaitPromise?: boolean;
      returnByValue?: boolean;
      userGesture?: boolean;
    },
    Evaluation
  >;
  "Runtime.releaseObject": Command<{ objectId: string }>;
  "DOM.getFileInfo": Command<{ objectId: string }, { path: string }>;
  "DOM.setFileInputFiles": Command<{ backendNodeId: number; files: string[] }>;
  "DOM.getFrameOwner": Command<{ frameId: string }, { backendNodeId: number }>;
  "DOM.resolveNode": Command<{ backendNodeId: number }, { object: { objectId?: string } }>;
  "Fetch.enable": Command<{
    patterns: { urlPattern?: string; resourceType?: string; requestStage?: string }[];
  }>;
  "Fetch.continueRequest": Command<{ requestId: string; headers?: Header[] }>;
  "Fetch.continueResponse": Command<{
    requestId: string;
    responseCode?: number;
    responsePhrase?: string;
    responseHeaders?: Header[];
  }>;
  "Fetch.getResponseBody": Command<{ requestId: string }, { body: string; base64Encoded: boolean }>;
  "Fetch.takeResponseBodyAsStream": Command<{ requestId: string }, { stream: string }>;
  "Fetch.failRequest": Command<{ requestId: string; errorReason: string }>;
  "Fetch.fulfillRequest": Command<{
    requestId: string;
    responseCode: number;
    responseHeaders?: Header[];
    body?: string;
  }>;
  "IO.read": Command<
    { handle: string; size?: number },
    { data: string; base64Encoded?: boolean; eof: boolean }
  >;
  "IO.close": Command<{ handle: string }>;
  "Input.dispatchKeyEvent": Command<{ type: string; commands?: string[]; key?: string }>;
  "Emulation.setDeviceMetricsOverride": Command<{
    width: number;
    height: number;
    deviceScaleFactor: number;
    mobile: boolean;
    scale?: number;
    dontSetVisibleSize?: boolean;
  }>;
  "Storage.getCookies": Command<object, { cookies: EngineCookie[] }>;
  "Storage.setCookies": Command<{ cookies: object[] }>;
  "Network.enable": Command<{ maxTotalBufferSize?: number; maxResourceBufferSize?: number }>;
  "Network.setUserAgentOverride": Command<{ userAgent: string }>;
  "Network.setCacheDisabled": Command<{ cacheDisabled: boolean }>;
  "Network.setBypassServiceWorker": Command<{ bypass: boolean }>;
  "Inspector.enable": Command;
}

export interface Events {
  "Browser.downloadWillBegin": {
    frameId: string;
    guid: string;
    url: string;
    suggestedFilename: string;
  };
  "Browser.downloadProgress": {
    guid: string;
    state: "inProgress" | "completed" | "canceled";
    receivedBytes: number;
    filePath?: string;
  };
  "Target.attachedToTarget": { sessionId: string; targetInfo: TargetInfo };
  "Target.detachedFromTarget": { sessionId: string; targetId?: string };
  "Target.targetInfoChanged": { targetInfo: TargetInfo };
  "Target.targetDestroyed": { targetId: string };
  "Target.targetCrashed": { targetId: string; status: string; errorCode: number };
  "Page.frameStartedNavigating": { frameId: string; navigationType: string };
  "Page.frameStartedLoading": { frameId: string };
  "Page.frameStoppedLoading": { frameId: string };
  "Page.frameNavigated": { frame: Frame };
  "Page.frameAttached": { frameId: string; parentFrameId: string };
  "Page.frameDetached": { frameId: string; reason: string };
  "Page.navigatedWithinDocument": { frameId: string; url: string };
  "Page.domContentEventFired": object;
  "Page.loadEventFired": object;
  "Page.javascriptDialogOpening": { type: string; message: string };
  "Page.fileChooserOpened": { mode: string; backendNodeId?: number };
  "Page.windowOpen": { url: string; windowName: string; windowFeatures: string[] };
  "Runtime.bindingCalled": { name: string; payload: string };
  "Runtime.executionContextCreated": { context: { origin: string; auxData: { frameId: string } } };
  "Runtime.executionContextsCleared": object;
  "Inspector.targetCrashed": object;
  "Network.requestWillBeSent": {
    requestId: string;
    frameId?: string;
    type?: string;
    request: EngineRequest;
  };
  "Network.loadingFailed": { requestId: string; errorText: string };
  "Network.responseReceivedExtraInfo": {
    blockedCookies: { blockedReasons: string[]; cookie?: EngineCookie }[];
    headers: Record<string, string>;
  };
  "Fetch.requestPaused": PausedRequest;
}
