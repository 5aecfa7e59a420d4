/*
 * Opens a modal without action buttons in which a failed login is diagnosed, and returns what
 * `showModal` returns. The second argument may be the login error or the callback, so its runtime
 * type decides where it goes.
 */
import { showModal } from "@/components/modal";
import { lang } from "@/core/lang";
import type { LoginInfo } from "@/core/profile";
import type { User } from "@/core/profile/user";
import NetDiagnostics from "./net-diagnostics";

type ShowModal = typeof showModal;
type Callback = Parameters<ShowModal>[1];

const isCallback = (value: unknown): value is NonNullable<Callback> => typeof value === "function";

export function showNetDiagnosticsDialog(
  user: User | LoginInfo,
  callback?: Callback,
): ReturnType<ShowModal>;
export function showNetDiagnosticsDialog(
  user: User | LoginInfo,
  loginError?: unknown,
  callback?: Callback,
): ReturnType<ShowModal>;
/** Shows a diagnosis of a failed login. */
export function showNetDiagnosticsDialog(
  user: User | LoginInfo,
  errorOrCallback?: unknown,
  callback?: Callback,
): ReturnType<ShowModal> {
  // With `(user, fn)` the function becomes the modal callback and `loginError` stays undefined.
  // With `(user, error, fn)` both keep their places, and `(user, undefined, fn)` still passes `fn`
  // on.
  const hasError = !isCallback(errorOrCallback);
  return showModal(
    {
      id: "app-net-diagnostics-dialog",
      className: "app-net-diagnostics-dialog dock",
      title: lang.string("diagnostics.diagnoseNetwork"),
      animation: "enter-from-bottom",
      actions: false,
      content: <NetDiagnostics user={user} loginError={hasError ? errorOrCallback : undefined} />,
    },
    hasError ? callback : errorOrCallback,
  );
}

export default { show: showNetDiagnosticsDialog };
