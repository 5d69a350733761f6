// What the decision queue shows of a post, and the room of a film of its posts.
export { FilmPosts } from './FilmPosts.tsx'
export { PostContent } from './PostContent.tsx'
