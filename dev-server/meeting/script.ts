/*
 * Runs a video call in the browser, with a tile for each person. The page enters a room over a
 * WebSocket, which carries only the messages needed to set up the call; sound and pictures go
 * directly between the pages by WebRTC. News from the server waits until the camera or its
 * substitute is ready and is then handled strictly in order. The buttons work on the same camera
 * stream and the same `peers` as the news. Inside a client, the page also reports events to the
 * parent window and takes commands from it.
 */
import type { Guest, News, Signal } from "./rooms";

/** Script of the meeting page. It is inserted as text, so it can't use anything from this module. */
export function holdMeeting(): void {
  const about = new URLSearchParams(location.hash.slice(1));
  // The value is JSON, so a name comes in quotes. That is why the default has a second pair.
  const name: string = JSON.parse(about.get("userInfo.displayName") ?? '"Guest"');
  const me: Guest = { id: "me", name };
  const isEmbedded = parent !== window;
  const get = (id: string) => document.getElementById(id) as HTMLElement;

  // Messages from and to the client

  const scope = `jitsi_meet_external_api_${about.get("jitsi_meet_external_api_id")}`;
  // The password command sends a new request to enter, which is how the page gets in after a
  // refusal.
  const commands: Record<string, (value: string) => void> = {
    password: (value) => enter(value),
    "avatar-url": (picture) => show({ ...me, picture }),
  };
  const post = (method: string, params: unknown) =>
    parent.postMessage(JSON.stringify({ postis: true, scope, method, params }), "*");
  const report = (event: string, more = {}) =>
    post("message", { type: "event", data: { name: event, ...more } });
  addEventListener("message", ({ data, source }) => {
    // Messages from other windows become an empty object. Its scope is undefined and can't equal
    // the text in `scope`, so they end at the next line.
    const message = isEmbedded && source === parent ? JSON.parse(data) : {};
    if (message.scope !== scope) return;
    if (message.method === "__ready__") post("__ready__", message.params);
    else if (message.params.type === "event") {
      const { name: command, data: values } = message.params.data;
      commands[command]?.(values[0]);
    }
  });

  // Tiles

  function show({ id, name: caption, picture }: Guest, stream?: MediaStream): void {
    // An existing tile is reused, and only what is given changes: a new picture leaves a running
    // video alone.
    if (!document.getElementById(id)) {
      const tile = document.createElement("figure");
      tile.id = id;
      // The order matters, because the children are told apart by position below.
      tile.append(...["img", "video", "figcaption"].map((tag) => document.createElement(tag)));
      get("tiles").append(tile);
    }
    const [image, video, label] = get(id).children;
    if (label) label.textContent = caption;
    if (image instanceof HTMLImageElement && picture) image.src = picture;
    if (video instanceof HTMLVideoElement && stream) {
      // One's own tile is muted, or the microphone would pick up its own sound.
      Object.assign(video, { srcObject: stream, autoplay: true, muted: id === me.id });
    }
  }

  /** Replaces the camera on machines without one. */
  function drawPicture(): MediaStream {
    const canvas = Object.assign(document.createElement("canvas"), { width: 640, height: 360 });
    const context = canvas.getContext("2d") as CanvasRenderingContext2D;
    const draw = () => {
      Object.assign(context, { font: "56px system-ui", textAlign: "center", fillStyle: "#34465c" });
      context.fillRect(0, 0, 640, 360);
      context.fillStyle = "#fff";
      context.fillText(name, 320, 190, 600);
      // A moving bar shows that the video is alive. It crosses the 640 pixels in 6.4 seconds and
      // starts again.
      context.fillRect((Date.now() / 10) % 640, 340, 40, 6);
    };
    setInterval(draw, 100);
    return canvas.captureStream(10);
  }

  // Kept as a promise, so that all the code below shares one request for the camera. The drawn
  // substitute has no audio track, which leaves the mute button without effect.
  const camera = navigator.mediaDevices
    .getUserMedia({ audio: true, video: true })
    .catch(drawPicture);

  // Connections to the other participants

  const peers = new Map<string, RTCPeerConnection>();
  /** Sent instead of the camera's video while the user shares a screen. */
  let screen: MediaStreamTrack | undefined;
  // Only the first match is replaced, so "http" becomes "ws" and "https" becomes "wss".
  const socket = new WebSocket(`${location.origin.replace("http", "ws")}${location.pathname}`);
  const send = (signal: Signal) => socket.send(JSON.stringify(signal));
  const enter = (password = "") => send({ enter: { name, password } });

  async function connect(guest: Guest): Promise<RTCPeerConnection> {
    const stream = await camera;
    const peer = new RTCPeerConnection();
    // The wait for the camera comes before this entry. Handling news in order keeps a second
    // message from creating another connection for the same guest meanwhile.
    peers.set(guest.id, peer);
    show(guest);
    for (const track of stream.getTracks()) {
      // Somebody who joins while a screen is shared gets the screen at once, along with the sound
      // of the microphone.
      peer.addTrack((track.kind === "video" && screen) || track, stream);
    }
    peer.ontrack = ({ streams }) => show(guest, streams[0]);
    peer.onicecandidate = ({ candidate }) => {
      // All participants are on this machine.
      if (candidate?.candidate.includes(" 127.0.0.1 ")) send({ to: guest.id, candidate });
    };
    return peer;
  }

  async function describe(guest: Guest, peer: RTCPeerConnection): Promise<void> {
    // Without an argument, the browser creates an offer or an answer, whichever the state of the
    // connection calls for. So both sides can use this function.
    await peer.setLocalDescription();
    send({ to: guest.id, description: peer.localDescription });
  }

  async function hear({ from, description, candidate }: News): Promise<void> {
    if (!from) return;
    // Guests who were there first have no connection to a newcomer yet. The offer creates it here.
    const peer = peers.get(from.id) ?? (await connect(from));
    if (candidate) await peer.addIceCandidate(candidate);
    if (description) await peer.setRemoteDescription(description);
    if (description?.type === "offer") await describe(from, peer);
  }

  let isClientAsked = false;

  async function handle(news: News): Promise<void> {
    const { refusal, others, extras, left } = news;
    // The page first tries without a password, so one refusal is normal and makes the client ask
    // for it. The next refusal is shown to the user.
    if (refusal && !isClientAsked) report("password-required");
    else if (refusal) get("tiles").textContent = "This meeting is over, or has another password.";
    isClientAsked = true;
    if (others) {
      report("video-conference-joined");
      report("participant-role-changed", { role: others.length > 0 ? "participant" : "moderator" });
      // Only the new participant sends offers, so that they can't collide.
      for (const guest of others) await describe(guest, await connect(guest));
    }
    if (extras) {
      // Each list of extras is complete, so the old tiles go first. Tiles of real guests stay, as
      // their ids begin with "guest".
      for (const tile of document.querySelectorAll("[id^=extra]")) tile.remove();
      for (const extra of extras) show(extra);
    }
    if (left) {
      peers.get(left)?.close();
      peers.delete(left);
      document.getElementById(left)?.remove();
    }
    await hear(news);
  }

  // Each message is appended to this chain and waits for the one before, so a candidate can't
  // overtake the offer it belongs to. The catch below keeps one failure from blocking all later
  // messages.
  let work = camera.then((stream) => show(me, stream));
  socket.onopen = () => enter();
  socket.onmessage = ({ data }) => {
    work = work.then(() => handle(JSON.parse(data))).catch(console.error);
  };

  // Buttons

  const toggle = (id: string, kind: "audio" | "video") => {
    get(id).onclick = async () => {
      const tracks = (await camera).getTracks().filter((track) => track.kind === kind);
      for (const track of tracks) track.enabled = !track.enabled;
      // Pressed means switched off. The tracks stay in the connections and send silence or black.
      get(id).ariaPressed = String(tracks.some((track) => !track.enabled));
    };
  };
  toggle("mute", "audio");
  toggle("camera", "video");

  async function showEverybody(stream: MediaStream): Promise<void> {
    const [track = null] = stream.getVideoTracks();
    const senders = Array.from(peers.values(), (peer) => peer.getSenders()).flat();
    const shown = senders.filter((sender) => sender.track?.kind === "video");
    // Swaps the video within the running connections, so no new offer is needed.
    await Promise.all(shown.map((sender) => sender.replaceTrack(track)));
    show(me, stream);
  }
  get("share").onclick = async () => {
    const shared = await navigator.mediaDevices.getDisplayMedia();
    [screen] = shared.getVideoTracks();
    await showEverybody(shared);
    screen?.addEventListener("ended", async () => {
      // Cleared first, so that connections made from now on use the camera again.
      screen = undefined;
      await showEverybody(await camera);
    });
  };
  get("leave").onclick = () => {
    // The server notices the closed socket and tells the other pages to remove this tile.
    socket.close();
    report("video-ready-to-close");
  };
}
