import { useEffect, useState } from "react";
import { useRoute } from "wouter";
import replaceable from "@/components/replaceable";
import { isRoutePathMatch, setRoutePath } from "@/core/ui/router";
import { PERF_MARK } from "@/utils/perf";
import Routes from "@/views/common/routes";
import useUserVerified from "@/views/common/use-current-user/use-user-verified";
import type { SectionProps } from "@/views/main/sections";
import ContactsHome from "./contacts-home";
import { FIRST_PLACE, filterOf, follow } from "./contacts-place";

type ContactsProps = Omit<SectionProps, "match">;

/**
 * Returns the selected list and filter. They are kept while the route belongs to another section.
 */
function useContactsPlace() {
  const [isHere, params] = useRoute(Routes.contacts.__);
  const [place, setPlace] = useState(FIRST_PLACE);
  const next = isHere ? follow(place, params) : place;
  if (next !== place) setPlace(next);
  return next;
}

function Contacts(props: ContactsProps) {
  const place = useContactsPlace();
  useEffect(() => {
    PERF_MARK("contactsViewRendered", "switchToContactsBegin", "contactsViewLoadTime");
    return () => {
      // Reset the route, because the next login may be to another company with other departments.
      if (isRoutePathMatch("contacts")) setRoutePath(Routes.contacts._);
    };
  }, []);
  return <ContactsHome {...props} objectType={place.objectType} filterType={filterOf(place)} />;
}

/** Members and groups of the company. Only rendered after the login. */
function ContactsIndex({ match: _match, ...rest }: SectionProps) {
  return useUserVerified() ? <Contacts {...rest} /> : null;
}

export default replaceable("views/contacts/ContactsIndex", ContactsIndex);
