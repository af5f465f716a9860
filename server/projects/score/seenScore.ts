/** In each project, the score as another program has last drawn it. What is saved over that is compared with it. */
export const SEEN_SCORE = ".score.seen.svg";
