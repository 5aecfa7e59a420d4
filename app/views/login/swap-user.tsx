/*
 * Lists the saved accounts, marks the current one, and lets the user select an account or remove
 * it from the store. The rows come from a copy of the list in the state, which is read at the
 * first render and again after each removal.
 */
import { type HTMLAttributes, type MouseEvent, useRef, useState } from "react";
import Button from "@/components/button";
import Icon from "@/components/icon";
import replaceable from "@/components/replaceable";
import { lang } from "@/core/lang";
import type { User } from "@/core/profile/user";
import { removeUserFromStore } from "@/core/profile/user-store";
import { classes } from "@/utils/html-helper";
import UserListItem from "@/views/common/user-list-item";
import { listSavedUsers } from "./saved-accounts";

export interface SwapUserProps extends HTMLAttributes<HTMLDivElement> {
  /** Identifier of the current account. */
  identify?: string | undefined;
  /** Only show accounts of this server. */
  server?: string | undefined;
  onSelectUser?: ((user: User) => unknown) | undefined;
}

/** List of saved accounts for selecting or removing one. */
function SwapUser({ className, identify, server, onSelectUser, ...rest }: SwapUserProps) {
  // Passed as a function so that the store is read once, not at every render.
  const [users, setUsers] = useState(() => listSavedUsers(server));
  const list = useRef<HTMLDivElement>(null);

  const remove = (user: User, event: MouseEvent): void => {
    // The button lies inside the row, whose own click handler selects the account; without this,
    // removing would also select it.
    event.stopPropagation();
    removeUserFromStore(user.identify);
    // Move the focus before the row is removed.
    const place = users.indexOf(user);
    // Rows are matched to `users` by position, so each account must render exactly one `.item`, in
    // the same order.
    const rows = [...(list.current?.querySelectorAll<HTMLElement>(".item") ?? [])];
    // Of three rows, removing the first focuses the second, and removing the last focuses the one
    // before it. With a single row both lookups are undefined and the focus isn't moved.
    (rows[place + 1] ?? rows[place - 1])?.focus();
    setUsers(listSavedUsers(server));
  };

  return (
    <div {...rest} ref={list} className={classes("app-swap-user", className)}>
      {users.length === 0 && <p className="muted">{lang.string("login.swapUser.empty")}</p>}
      {users.map((user) => {
        const isCurrent = user.identify === identify;
        return (
          <UserListItem
            key={user.identify}
            user={user}
            className={classes("-items-center", { "primary-pale": isCurrent })}
            aria-current={isCurrent || undefined}
            onClick={() => onSelectUser?.(user)}
          >
            {isCurrent && <Icon name="check" className="text-primary" />}
            <Button
              className="small"
              icon="delete text-danger"
              title={lang.string("common.remove")}
              onClick={(event) => remove(user, event)}
            />
          </UserListItem>
        );
      })}
    </div>
  );
}

export default replaceable("views/login/SwapUser", SwapUser);
