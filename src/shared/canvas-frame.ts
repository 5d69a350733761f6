// How a canvas frame gets its document: it first loads its project's loader page, which asks for it.
export const CANVAS_FRAME_PATH = '/.quorvane/canvas-frame.html'

export type CanvasFrameMessage =
  /** From the frame: ready for its one document. */
  | { type: 'quorvane:frame-ready' }
  | { type: 'quorvane:frame-document'; html: string }
  /** From the frame: the document has loaded. */
  | { type: 'quorvane:frame-loaded' }
