import { publish } from "../core/pageGlobals.ts";
import { parseCueToAST } from "../parser/parseCue.ts";

// The client shares its trees; a script gets one of its own, which it may change.
publish({ parseCueToAST: (text: unknown) => structuredClone(parseCueToAST(String(text))) });
