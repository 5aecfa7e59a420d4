/** Plays the application's notification sounds. */
const DEFAULT_NAME = "message";
/**
 * The browser tries the sources in this order and plays the first one it supports.
 */
const FORMATS = [
  ["audio/ogg", "ogg"],
  ["audio/mpeg", "mp3"],
  ["audio/mp4", "aac"],
] as const;

/**
 * Read when a player is created, so a later `init` doesn't move players that already exist.
 */
let folder = "media/sound/";
const players = new Map<string, HTMLAudioElement>();

function getContainer(): HTMLElement {
  const present = document.getElementById("sound-audios");
  if (present) return present;
  const container = document.createElement("div");
  container.id = "sound-audios";
  container.hidden = true;
  document.body.append(container);
  return container;
}
// Runs on import, so the document's body must exist by then.
getContainer();

function createPlayer(id: string, name: string): HTMLAudioElement {
  const player = document.createElement("audio");
  player.id = id;
  player.append(
    ...FORMATS.map(([type, suffix]) => {
      const source = document.createElement("source");
      source.type = type;
      // Encoding keeps a name within one path segment: "new call" gives
      // `media/sound/new%20call.ogg`.
      source.src = `${folder}${encodeURIComponent(name)}.${suffix}`;
      return source;
    }),
  );
  getContainer().append(player);
  return player;
}

function findPlayer(name: string): HTMLAudioElement {
  const id = `sound-${name}`;
  // An audio element already in the page under this id is reused before a new one is created.
  const present = players.get(name) ?? document.getElementById(id);
  const player = present instanceof HTMLAudioElement ? present : createPlayer(id, name);
  players.set(name, player);
  return player;
}

function init(path?: string): void {
  if (path) folder = path.endsWith("/") ? path : `${path}/`;
}

/** Failures are only logged: a missing file or audio device shouldn't disturb the caller. */
function play(name: unknown = DEFAULT_NAME): void {
  // Any other value, such as an event when `play` is used as a handler, plays the default sound.
  const text = typeof name === "string" ? name : DEFAULT_NAME;
  findPlayer(text)
    .play()
    .catch((error) => console.warn(`The sound "${text}" can't be played.`, error));
}

export const sound = { init, play };
