/** A tray icon, drawn by the desktop's panel (StatusNotifierItem). */
import type { Bitmap } from "@host/image/bitmap";
import type { MenuItemView } from "@host/menu-view";
import { type Service, SessionBus } from "./session-bus";
import { TrayMenu, trayMenuPath } from "./tray-menu";

const interfaceName = "org.kde.StatusNotifierItem";
const path = "/StatusNotifierItem";
const watcher: Service = {
  name: "org.kde.StatusNotifierWatcher",
  path: "/StatusNotifierWatcher",
  interface: "org.kde.StatusNotifierWatcher",
};

export interface TrayIconContent {
  title: string;
  hint: string;
  image: Bitmap | null;
  items: MenuItemView[];
}

export interface TrayIconEvents {
  click(): void;
  choose(command: number): void;
}

type Picture = [width: number, height: number, pixels: Buffer];

/** The protocol uses big-endian ARGB. */
function describeImage({ width, height, pixels }: Bitmap): Picture {
  // Uint32Array.from copies, so swapping in place leaves the bitmap untouched. On a little-endian
  // machine 0xff102030 lies in memory as 30 20 10 ff and becomes ff 10 20 30.
  const bytes = Buffer.from(Uint32Array.from(pixels).buffer);
  return [width, height, bytes.swap32()];
}

/**
 * Counts icons in the whole process, so that two icons of process 4200 get names ending in -4200-1
 * and -4200-2.
 */
let lastNumber = 0;

export class TrayIcon {
  readonly #menu: TrayMenu;
  /**
   * The very object that is exported on the bus. Updates must write to its fields; a replacement
   * object would not be the exported one.
   */
  readonly #item;
  /** Whether a panel has accepted the icon. */
  isShown = false;

  /**
   * Returns null when there is no session bus. The icon also appears in panels that start later.
   */
  static async create(content: TrayIconContent, events: TrayIconEvents): Promise<TrayIcon | null> {
    // Panels show only one icon per connection.
    const bus = await SessionBus.connect();
    if (!bus) return null;
    // The constructor exports the item and its menu, so both exist before a panel hears of the
    // name and asks for them.
    const icon = new TrayIcon(bus, content, events);
    const name = `${interfaceName}-${process.pid}-${++lastNumber}`;
    await bus.requestName(name);
    // Runs now if there is a watcher, and again whenever one starts, since a new watcher doesn't
    // know the icons registered with the previous one.
    const register = async () => {
      await bus.call(watcher, "RegisterStatusNotifierItem", "s", name);
      icon.isShown = true;
    };
    // Subscribed before the check below, so that a watcher starting between the two steps isn't
    // missed.
    await bus.onStart(watcher, () => register().catch(() => {}));
    // The panel may still show the icon after a timeout, for example while the session starts.
    if (await bus.offers(watcher)) await register().catch((error) => console.warn("Tray:", error));
    // The icon is returned even if no panel took it. It then has isShown false until a later
    // registration succeeds.
    return icon;
  }

  private constructor(
    private readonly bus: SessionBus,
    content: TrayIconContent,
    { click, choose }: TrayIconEvents,
  ) {
    // The menu shares the icon's connection, because the Menu property gives just an object path,
    // which the panel looks up under the icon's own bus name.
    this.#menu = new TrayMenu(bus, choose);
    this.#item = {
      Category: "Communications",
      Id: content.title,
      Title: content.title,
      Status: "Active",
      WindowId: 0,
      IconName: "",
      IconPixmap: [] as Picture[],
      OverlayIconName: "",
      OverlayIconPixmap: [] as Picture[],
      AttentionIconName: "",
      AttentionIconPixmap: [] as Picture[],
      AttentionMovieName: "",
      IconThemePath: "",
      ToolTip: ["", [] as Picture[], "", ""],
      ItemIsMenu: false,
      Menu: trayMenuPath,
      Activate: click,
      SecondaryActivate: click,
      // Nothing to do here: the panel builds the context menu itself from the object at the Menu
      // path.
      ContextMenu: () => {},
      Scroll: () => {},
    };
    bus.offer(path, this.#item, {
      name: interfaceName,
      methods: {
        Activate: ["ii", ""],
        SecondaryActivate: ["ii", ""],
        ContextMenu: ["ii", ""],
        Scroll: ["is", ""],
      },
      signals: { NewIcon: [""], NewTitle: [""], NewToolTip: [""], NewStatus: ["s"] },
      properties: {
        Category: "s",
        Id: "s",
        Title: "s",
        Status: "s",
        WindowId: "i",
        IconName: "s",
        IconPixmap: "a(iiay)",
        OverlayIconName: "s",
        OverlayIconPixmap: "a(iiay)",
        AttentionIconName: "s",
        AttentionIconPixmap: "a(iiay)",
        AttentionMovieName: "s",
        IconThemePath: "s",
        ToolTip: "(sa(iiay)ss)",
        ItemIsMenu: "b",
        Menu: "o",
      },
    });
    // Comes after the export and fills the image, tooltip and menu, which are still empty in the
    // object above.
    this.update(content);
  }

  /**
   * The title isn't taken over: Id and Title keep the values given to the constructor.
   */
  update({ image, hint, items }: TrayIconContent): void {
    this.setImage(image);
    this.setHint(hint);
    this.setMenu(items);
  }

  /**
   * The signal carries no data and only tells the panel to read the property again, so the
   * property must be set first. Null gives an empty list of pictures.
   */
  setImage(image: Bitmap | null): void {
    this.#item.IconPixmap = image ? [describeImage(image)] : [];
    this.bus.tell(path, interfaceName, "NewIcon");
  }

  /**
   * The four fields are icon name, pictures, title and text. The hint is sent as the title.
   */
  setHint(text: string): void {
    this.#item.ToolTip = ["", [], text, ""];
    this.bus.tell(path, interfaceName, "NewToolTip");
  }

  setMenu(items: MenuItemView[]): void {
    this.#menu.setItems(items);
  }

  /** The panel removes the icon when its connection closes. */
  remove(): void {
    // The connection belongs to this icon alone, so closing it doesn't affect notifications. Later
    // updates send nothing, because tell checks whether the bus is open.
    this.bus.close();
  }
}
