import type { NativeImage, Tray } from "electron";
import { mainConfig } from "@/main/config";
import { mainLang } from "@/main/language";
import { isMac } from "@/main/platform";
import { AppBaseWindow } from "./base-window";

export interface TrayIcons {
  normalTray: NativeImage;
  blankTray: NativeImage;
  grayTray: NativeImage;
}

export interface BuiltTray {
  tray: Tray;
  icons: TrayIcons;
}

const FLASH_TIME = 400;

/** A window with a tray icon. */
export abstract class AppTrayWindow extends AppBaseWindow {
  trayBuilder: (() => BuiltTray) | null = null;
  tray: Tray | null = null;
  trayIcons: TrayIcons | null = null;
  /** Number of flashes so far; flashing continues where it stopped. */
  trayIconCounter = 0;
  private trayFlashTimer: NodeJS.Timeout | null = null;

  /** Whether the user can restore the window from the tray. */
  get isInTray(): boolean {
    return this.tray !== null && !this.tray.isDestroyed();
  }

  /** Returns whether there is a tray icon now. */
  buildTray(): boolean {
    this.destroyTray();
    if (!this.trayBuilder) return false;
    const { tray, icons } = this.trayBuilder();
    this.tray = tray;
    this.trayIcons = icons;
    this.trayIconCounter = 0;
    this.logMain("build tray");
    return true;
  }

  destroyTray(): boolean {
    if (!this.tray) return false;
    this.flashTray(false);
    this.tray.destroy();
    this.tray = null;
    this.logMain("destroy tray");
    return true;
  }

  flashTray(flash = true): void {
    this.logMain(`flash tray(${flash})`);
    if (flash && this.tray) {
      this.trayFlashTimer ??= setInterval(() => this.flashOnce(), FLASH_TIME);
      return;
    }
    if (this.trayFlashTimer) clearInterval(this.trayFlashTimer);
    this.trayFlashTimer = null;
    if (this.trayIcons) this.tray?.setImage(this.trayIcons.normalTray);
  }

  setTrayToGray(gray = true): void {
    if (!this.tray || !this.trayIcons) return;
    if (isMac) this.tray.setTitle(gray ? "已离线" : "");
    else this.tray.setImage(gray ? this.trayIcons.grayTray : this.trayIcons.normalTray);
  }

  setTrayTitle(title = ""): void {
    this.tray?.setTitle(title);
    this.logMain("set tray title", title);
  }

  setTrayTooltip(text = mainLang.string("app.title", mainConfig.pkg.displayName)): void {
    this.tray?.setToolTip(text);
    this.logMain("set tray tooltip", text);
  }

  protected logMain(event: string, ...details: unknown[]): void {
    console.log(`>> AppWindow[${this.name}]: ${event}`, ...details);
  }

  private flashOnce(): void {
    if (!this.tray || !this.trayIcons) {
      this.flashTray(false);
      return;
    }
    const { normalTray, blankTray } = this.trayIcons;
    this.tray.setImage(this.trayIconCounter++ % 2 === 0 ? normalTray : blankTray);
  }
}
