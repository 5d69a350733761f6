// How scenes and their takes become one film. It runs in a browser alone: the window's, or the unseen one of a device.
export { captionPainter } from './cut/caption.ts'
export { videoDimensions } from './cut/frame.ts'
export { resolveMediaDuration } from './cut/media-duration.ts'
export { drawStill } from './cut/still.ts'
export type { VideoExportProgress, VideoExportResult } from './render/export-cut.ts'
export { exportPatiently } from './render/export-patiently.ts'
