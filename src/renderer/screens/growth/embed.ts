// What the decision queue shows of a post.
export { PostContent } from './PostContent.tsx'
