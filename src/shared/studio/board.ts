/** Presentation that the host draws around a page's screens; screens hold only product interface. */
export interface StudioBoard {
  title?: string
  description?: string
  sections?: BoardSection[]
  connections?: BoardConnection[]
  notes?: BoardNote[]
}

export interface BoardSection {
  id: string
  title: string
  description?: string
  screens: BoardItem[]
}

/** `screen` is a source path in `pages.json` and a screen id everywhere else. */
export interface BoardItem {
  screen: string
  caption?: string
  column?: number
  row?: number
}

export interface BoardConnection {
  from: string
  to: string
  label?: string
}

export interface BoardNote {
  text: string
  screen?: string
}

/** Read by every renderer of boards, so that a board looks the same in both processes. */
export const BOARD_STYLE = {
  padding: 40,
  columnGap: 120,
  rowGap: 96,
  sectionGap: 96,
  titleSize: 32,
  sectionSize: 23,
  bodySize: 16,
  captionSize: 14,
  lineHeight: 1.6,
  textWidth: 760,
  fontFamily: 'system-ui, -apple-system, sans-serif',
} as const
