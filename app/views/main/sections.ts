/**
 * Sections of the main view in the order of the navbar. A section is loaded on first use. It then
 * stays mounted and keeps its state while hidden.
 */
import { type ComponentType, type LazyExoticComponent, lazy } from "react";
import { loadEmoji } from "@/components/emoji";
import { canUseConference } from "@/core/conference/conference-helper";
import type { User } from "@/core/profile/user";

/**
 * Match of the current route. All sections get it, but only the one in `app` may use the other
 * parameters.
 */
export interface SectionMatch {
  readonly url: string;
  readonly params: {
    readonly app?: string | undefined;
    readonly filterType?: string | undefined;
    readonly id?: string | undefined;
    readonly params?: string | undefined;
  };
}

export interface SectionProps {
  readonly className: string;
  readonly match: SectionMatch;
  readonly hidden?: boolean;
}

export interface Section {
  /** Id of the navbar item. */
  readonly id: string;
  readonly path: string;
  readonly labelKey: string;
  readonly icon: string;
  readonly isOffered?: (user: User) => boolean;
  readonly View: LazyExoticComponent<ComponentType<SectionProps>>;
}

type Loader = () => Promise<{ default: ComponentType<SectionProps> }>;

/** Also loads the emoji data, because all sections can show emoji. */
const loadLate = (load: Loader): Section["View"] =>
  lazy(async () => {
    const [view] = await Promise.all([load(), loadEmoji().catch(console.error)]);
    return view;
  });

export const sections: readonly Section[] = [
  {
    id: "chats",
    path: "/chats",
    labelKey: "navbar.chats.label",
    icon: "sprite-nav-chat",
    View: loadLate(() => import("@/views/chats")),
  },
  {
    id: "contacts",
    path: "/contacts",
    labelKey: "navbar.contacts.label",
    icon: "sprite-nav-contact",
    View: loadLate(() => import("@/views/contacts")),
  },
  {
    id: "conference",
    path: "/conference",
    labelKey: "common.audioVideoConference",
    icon: "mdi-video",
    isOffered: () => canUseConference(),
    View: loadLate(() => import("@/views/conference-app")),
  },
  {
    id: "apps",
    path: "/exts",
    labelKey: "navbar.exts.label",
    icon: "sprite-nav-app",
    View: loadLate(() => import("@/views/exts")),
  },
];
