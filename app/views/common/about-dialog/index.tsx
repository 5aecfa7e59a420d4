import type { LayerCallback } from "@/components/display";
import { showModal } from "@/components/modal";
import { lang } from "@/core/lang";
import About from "./about";

export const showAboutDialog = (callback?: LayerCallback | null): ReturnType<typeof showModal> =>
  showModal(
    {
      id: "app-about-dialog",
      title: lang.string("common.about"),
      actions: false,
      content: <About />,
    },
    callback,
  );

export default { show: showAboutDialog };
