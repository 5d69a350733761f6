/** What the harness of an imported canvas page reports in probe mode. */
export interface CanvasSection {
  id: string
  title?: string
  subtitle?: string
  artboards: CanvasArtboard[]
  notes: string[]
}

export interface CanvasArtboard {
  id: string
  label: string
  width: number
  height: number
}

/** The record kept for a canvas page, so that it is probed again only after a change. */
export interface CanvasRegistry {
  sections: CanvasSection[]
  /** SHA-256 of the page and of every imported script that it references. */
  sources: Record<string, string>
  /** Why the page could not be read; it then stays one screen. */
  failed?: string
  /** Artboards that the founder removed, as "section/artboard"; the page still draws them. */
  removed?: string[]
  /** What the founder called the page, instead of its file's name. */
  name?: string
}

export interface CanvasHost {
  id: string
  section: string
  artboard: string
  x: number
  y: number
  width: number
  height: number
  chrome: unknown
}

/** The page global `__quorvaneCanvasMode`, which the harness reads once when it runs. */
export type CanvasMode =
  /** The section id, "/" and the artboard id. */
  { artboard: string } | { probe: true; state?: unknown } | { board: CanvasHost[] }
