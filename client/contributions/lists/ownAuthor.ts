import { randomSuffix } from "../../../common/randomSuffix.ts";
import { publishFields } from "../../core/pageGlobals.ts";
import { storage } from "../../core/storage.ts";
import { identity } from "../../state/identity.ts";
import type { Author } from "./listItem.ts";

const KEY = "velmora_author_id";
const DEFAULT_AUTHOR_LABEL = "Performer";

/** A project script may say who sits here, such as the member of an ensemble with accounts of its own. */
const told: { sessionClientId?: string; clientId?: string; velmoraAuthorLabel?: string } = {};

/** Where nothing can be stored, a page has an author of its own. */
let remembered: string | undefined;

/** Who writes on this page. */
export function ownAuthor(): Author {
  const id = told.sessionClientId || told.clientId || rememberedAuthor();
  return { id, label: told.velmoraAuthorLabel || identity.localClientName || DEFAULT_AUTHOR_LABEL };
}

/** The id of a new contribution: when it was made, and eight random characters. */
export function ulidLike(prefix = "ann"): string {
  return `${prefix}_${Date.now().toString(36)}_${randomSuffix()}${randomSuffix().slice(0, 2)}`;
}

function rememberedAuthor(): string {
  remembered ??= storage.get(KEY) || undefined;
  if (!remembered) {
    remembered = ulidLike();
    storage.set(KEY, remembered);
  }
  return remembered;
}

publishFields(told, "sessionClientId", "clientId", "velmoraAuthorLabel");
