/**
 * How many characters members may write, as the database allows: a test holds both together. `report` and `sanction` are
 * the words beside a report, and beside a warning or suspension; `word` is one of the word filter.
 */
export const LONGEST = { title: 140, post: 5000, comment: 3000, report: 500, sanction: 500, word: 40 }

/** How many posts the home board shows. */
export const BOARD_LENGTH = 20

/** How many photos and clips together go with a post, and how many photos with a comment. */
export const MOST_MEDIA = { post: 4, comment: 2 }

/** How heavy one photo, and one clip, may be. */
export const MOST_BYTES = { photo: 5 * 1024 * 1024, clip: 50 * 1024 * 1024 }
