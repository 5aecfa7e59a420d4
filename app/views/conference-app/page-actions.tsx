import Button from "@/components/button";
import { perform } from "@/core/server/perform";
import useLang from "@/views/common/use-lang";
import { createConferenceProcedures } from "@/views/conference/create-conference";

/** The forms are loaded on first use. */
const loadDialogs = () => import("./conference-dialogs");

const ACTIONS = [
  {
    id: "create",
    label: "conference.create",
    icon: { name: "mdi-video", size: 24 },
    open: () => createConferenceProcedures(),
  },
  {
    id: "appointment",
    label: "conference.appointment",
    icon: { name: "mdi-calendar", size: 20 },
    open: async () => (await loadDialogs()).showConferenceAppointmentDialog(),
  },
  {
    id: "join",
    label: "conference.joinConference",
    icon: { name: "mdi-login", size: 20 },
    open: async () => (await loadDialogs()).showDetachedConferenceJoinDialog(),
  },
] as const;

/** Buttons for starting, planning and joining meetings. */
export default function ConferenceAppPageActions() {
  const [lang] = useLang();
  return (
    <div className="app-conference-page-actions">
      {ACTIONS.map(({ id, label, icon, open }) => (
        <Button
          key={id}
          className="primary"
          data-id={id}
          icon={icon}
          label={lang.string(label)}
          onClick={() => void perform(open)}
        />
      ))}
    </div>
  );
}
