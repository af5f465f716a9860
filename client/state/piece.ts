import { makeListeners } from "../core/listeners.ts";
import { makeScope, type Scope } from "../core/scope.ts";

/**
 * Each piece begins fresh. What a module remembers by names, such as a uid, ends here: the next piece may use the same ones
 * for something else.
 */
const turns = makeListeners("[piece] Something of the last piece is still here:");

/**
 * Called when this page goes on to another project, before it hears the first word on that one, and when it opens the same
 * one from its beginning. A drawing that comes anew goes on with the piece.
 */
export const onOtherProject = turns.add;

let piece = makeScope();

/**
 * Lasts for as long as this page plays the same piece, also while its drawing comes anew. Whatever goes on by itself and
 * may then speak to the room begins in it: those who play the next piece would follow.
 */
export const pieceScope = (): Scope => piece;

/** For whoever knows what this page plays. */
export function turnToNextPiece(): void {
  piece.dispose();
  piece = makeScope();
  turns.tell();
}
