import type { NotationCues } from "../../projects/lists/notationCues.ts";
import type { Arrival, Company } from "../people/company.ts";

export type SharedNotationCues = ReturnType<typeof shareNotationCues>;

/** The notation cues that performers make while the piece runs. */
export function shareNotationCues(company: Company, stored: NotationCues) {
  return {
    async answer({ message: { project }, from }: Arrival<"notation_cues_request">): Promise<void> {
      const list = await stored.list(project);
      // While the disk of a project is unplugged, its pages keep what they have.
      if (list) company.tell(from, "notation_cues_response", { project, ...list });
    },

    /** Replaces the list. A page that was overtaken hears what others have written, and makes its own change to that. */
    async replace({ message, from }: Arrival<"notation_cues_store">): Promise<void> {
      const { project, ...changed } = message;
      const { isTaken, ...list } = await stored.replace(project, changed);
      if (isTaken) company.tellAll("notation_cues_response", { project, ...list });
      else company.tell(from, "notation_cues_response", { project, ...list });
    },
  };
}
