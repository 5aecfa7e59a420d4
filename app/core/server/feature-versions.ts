/** Features that a server supports, derived from its version. */
import config from "@/config";
import type { User } from "@/core/profile/user";
import { compareVersions } from "@/utils/version";

export const FeatureMinVersions = {
  /** Logins to older servers are refused. */
  MIN_SUPPORT_VERSION: "6.0.beta",
  MIN_PING_INTERVAL_VERSION: "3.0.0-beta.4",
  MIN_PREPEND_SERVERNAME_VERSION: "3.1",
  MIN_TOKEN_AUTH_VERSION: "3.2",
  MIN_BASIC_USER_LIST_VERSION: "3.2.4",
  MIN_MESSAGE_GET_LIST_GID_VERSION: "4.0.beta2",
  MIN_CHAT_SET_ADMINS_VERSION: "4.0.beta3",
  MIN_USER_GET_LIST_WITHOUT_BASIC_PARAM_VERSION: "4.0.beta2",
  MIN_USER_GET_LIST_BY_DEPT_ONLY_SELF_VERSION: "4.3",
  MIN_CHAT_SET_LAST_READ_MESSAGE_VERSION: "4.2",
  MIN_CONTINUE_TO_INVITE_CONFERENCE: "4.4.1",
  MIN_PRIVATE_CHAT_VERSION: "4.7",
  MIN_SYNC_MISSING_VERSION: "5.0",
  MIN_COOKIE_SID_VERSION: "5.0",
  MIN_P2P_FILE_TRANSFER_VERSION: "5.1",
  MIN_MERGE_CHATS_VERSION: "5.6",
  MIN_CHAT_SET_LAST_READ_MESSAGE_BY_INDEX_VERSION: "5.6",
  MIN_CHAT_SET_CONFIG_VERSION: "6.0.beta",
  MIN_COLLABORA_EDIT_VERSION: "6.4",
  MIN_GROUP_AVATAR_VERSION: "6.5",
  MIN_CHAT_ARCHIVE_VERSION: "6.6",
  MIN_TAVOBOT_VERSION: "7.0",
  MIN_DETACHED_CONFERENCE_VERSION: "7.2.beta",
  MIN_CONFERENCE_APP_AND_APPOINTMENT_VERSION: "7.2",
  MIN_JITSI_CONFERENCE: "8.0",
} as const;

type ServerFacts = Pick<User, "serverVersion" | "uploadFileSize">;
type Rule = (server: ServerFacts) => boolean;

const compareTo = ({ serverVersion = "" }: ServerFacts, name: keyof typeof FeatureMinVersions) =>
  compareVersions(serverVersion, FeatureMinVersions[name]);

const since =
  (name: keyof typeof FeatureMinVersions): Rule =>
  (server) =>
    compareTo(server, name) >= 0;

const hasP2p = since("MIN_P2P_FILE_TRANSFER_VERSION");
const hasBasicUserList = since("MIN_BASIC_USER_LIST_VERSION");

const RULES = {
  fileServer: ({ uploadFileSize }) => uploadFileSize !== 0,
  prependServerName: since("MIN_PREPEND_SERVERNAME_VERSION"),
  tokenAuth: since("MIN_TOKEN_AUTH_VERSION"),
  fetchUserProfileOnDemand: (server) =>
    config.ui["chat.fetchUserProfileOnDemand"] && hasBasicUserList(server),
  messageGetListWithGid: since("MIN_MESSAGE_GET_LIST_GID_VERSION"),
  userGetListWithoutBasicParam: since("MIN_USER_GET_LIST_WITHOUT_BASIC_PARAM_VERSION"),
  chatSetAdmins: since("MIN_CHAT_SET_ADMINS_VERSION"),
  // This version itself doesn't support it yet.
  chatSetLastReadMessage: (server) =>
    compareTo(server, "MIN_CHAT_SET_LAST_READ_MESSAGE_VERSION") > 0,
  chatSetLastReadMessageByIndex: since("MIN_CHAT_SET_LAST_READ_MESSAGE_BY_INDEX_VERSION"),
  userGetListByDeptOnlySelf: since("MIN_USER_GET_LIST_BY_DEPT_ONLY_SELF_VERSION"),
  continueToInviteConference: since("MIN_CONTINUE_TO_INVITE_CONFERENCE"),
  privateChat: since("MIN_PRIVATE_CHAT_VERSION"),
  messageSyncMissed: since("MIN_SYNC_MISSING_VERSION"),
  sidCookie: since("MIN_COOKIE_SID_VERSION"),
  p2pFileTransfer: (server) => Boolean(pageEnvironment.HOT) || hasP2p(server),
  mergeChats: since("MIN_MERGE_CHATS_VERSION"),
  chatSetConfig: since("MIN_CHAT_SET_CONFIG_VERSION"),
  collaboraEditing: since("MIN_COLLABORA_EDIT_VERSION"),
  chatGroupAvatar: since("MIN_GROUP_AVATAR_VERSION"),
  chatArchive: since("MIN_CHAT_ARCHIVE_VERSION"),
  tavobot: since("MIN_TAVOBOT_VERSION"),
  detachedConference: since("MIN_DETACHED_CONFERENCE_VERSION"),
  conferenceAppAndAppointment: since("MIN_CONFERENCE_APP_AND_APPOINTMENT_VERSION"),
  jitsiConference: since("MIN_JITSI_CONFERENCE"),
} satisfies Readonly<Record<string, Rule>>;

export type Feature = keyof typeof RULES;

const features = Object.keys(RULES) as Feature[];

/** Names of the features, for `User.isVersionSupport`. */
export const VersionSupport = Object.freeze(
  Object.fromEntries(features.map((name) => [name, name])) as { [Name in Feature]: Name },
);

export const computeVersionSupport = (server: ServerFacts): Record<Feature, boolean> =>
  Object.fromEntries(features.map((name) => [name, RULES[name](server)])) as Record<
    Feature,
    boolean
  >;
