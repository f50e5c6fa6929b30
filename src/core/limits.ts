/** How many characters members may write, as the database allows. */
export const LONGEST = { title: 140, post: 5000, comment: 3000 }

/** How many photos and clips go with a post, and photos with a comment. */
export const MOST_PHOTOS = { post: 4, comment: 2 }
