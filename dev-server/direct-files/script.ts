/** A message from one client to another, as the method "datatransfer" carries it. */
export interface TransferSignal {
  readonly type: string;
  readonly [field: string]: unknown;
}

/** A file that a client sends to a simulated person, or gets from one. */
export interface TransferFile {
  readonly id: string;
  readonly name: string;
  readonly size: number;
}

/** What the server tells the page. Each connection has a key. */
export type Command =
  | { readonly key: string; readonly signal: TransferSignal }
  | { readonly key: string; readonly send: TransferFile }
  /** Closes the channel of a file that has been received. */
  | { readonly key: string; readonly finish: string }
  | { readonly key: string; readonly close: true };

/** What the page reports. */
export type Report =
  | { readonly ready: true }
  | { readonly key: string; readonly signal: TransferSignal }
  | { readonly key: string; readonly closed: true };

/**
 * Runs in a hidden page of a browser, because Node.js has no WebRTC. It gets the function as text, so
 * the function can't use anything from outside. Received data is forwarded to the server, after the
 * id of its file. Sent files are made up.
 */
export async function holdConnections(): Promise<void> {
  const socket = new WebSocket(location.href.replace("http", "ws"));
  const report = (news: Report) => socket.send(JSON.stringify(news));
  const connections = new Map<string, RTCPeerConnection>();
  /** By the id of their file. */
  const channels = new Map<string, { key: string; channel: RTCDataChannel }>();

  function open(key: string, from: "initiator" | "responder"): RTCPeerConnection {
    const connection = new RTCPeerConnection();
    connections.get(key)?.close();
    connections.set(key, connection);
    connection.onicecandidate = ({ candidate: found }) => {
      if (!found) return;
      const { candidate, sdpMid: id, sdpMLineIndex: label } = found;
      report({ key, signal: { type: "candidate", from, candidate, id, label } });
    };
    connection.onconnectionstatechange = () => {
      if (connection.connectionState === "failed") connection.close();
    };
    return connection;
  }

  /** Reports when the last channel of a connection has closed. */
  function hold(key: string, channel: RTCDataChannel): void {
    channels.set(channel.label, { key, channel });
    channel.onclose = () => {
      channels.delete(channel.label);
      const isLast = [...channels.values()].every((other) => other.key !== key);
      if (isLast) report({ key, closed: true });
    };
  }

  /** Sends the description of this end. */
  async function describe(key: string, connection: RTCPeerConnection): Promise<void> {
    await connection.setLocalDescription();
    const { type = "", sdp } = connection.localDescription ?? {};
    report({ key, signal: { type, sdp } });
  }

  function receive(key: string, channel: RTCDataChannel): void {
    hold(key, channel);
    const id = new TextEncoder().encode(channel.label);
    channel.binaryType = "arraybuffer";
    channel.onmessage = ({ data }) => socket.send(new Blob([id, data]));
  }

  async function send(channel: RTCDataChannel, size: number): Promise<void> {
    const slice = crypto.getRandomValues(new Uint8Array(65_536));
    for (let rest = size; rest > 0 && channel.readyState === "open"; rest -= slice.length) {
      channel.send(slice.subarray(0, rest));
      if (channel.bufferedAmount <= slice.length) continue;
      channel.bufferedAmountLowThreshold = slice.length;
      await new Promise((resolve) => {
        channel.onbufferedamountlow = resolve;
        channel.addEventListener("close", resolve);
      });
    }
  }

  async function take(key: string, signal: TransferSignal): Promise<void> {
    const { type, candidate, id: sdpMid, label: sdpMLineIndex } = signal;
    const sdp = String(signal.sdp);
    if (type === "offer") {
      const connection = open(key, "responder");
      connection.ondatachannel = ({ channel }) => receive(key, channel);
      await connection.setRemoteDescription({ type, sdp });
      await describe(key, connection);
    }
    const connection = connections.get(key);
    if (type === "answer") await connection?.setRemoteDescription({ type, sdp });
    if (type !== "candidate") return;
    await connection?.addIceCandidate({ candidate, sdpMid, sdpMLineIndex } as RTCIceCandidateInit);
  }

  async function run(command: Command): Promise<void> {
    const { key } = command;
    if ("signal" in command) await take(key, command.signal);
    if ("send" in command) {
      const { id, size } = command.send;
      const connection = open(key, "initiator");
      const channel = connection.createDataChannel(id);
      hold(key, channel);
      channel.onopen = () => send(channel, size);
      await describe(key, connection);
    }
    if ("finish" in command) channels.get(command.finish)?.channel.close();
    if ("close" in command) {
      connections.get(key)?.close();
      connections.delete(key);
    }
  }

  // Only pages that may record learn their own addresses.
  const stream = await navigator.mediaDevices.getUserMedia({ audio: true });
  for (const track of stream.getTracks()) track.stop();
  let running = Promise.resolve();
  socket.onmessage = ({ data }) => {
    running = running.then(() => run(JSON.parse(data))).catch(console.error);
  };
  if (socket.readyState === WebSocket.OPEN) report({ ready: true });
  else socket.onopen = () => report({ ready: true });
}
