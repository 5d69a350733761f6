// What other screens may show of the studio.
export { VideoPlayer } from './player/VideoPlayer.tsx'
