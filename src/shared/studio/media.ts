// The guidance texts are read by the design author: facts about the device, never a visual style.

export type MediumId = 'mobile' | 'tablet' | 'web' | 'desktop'

export interface Medium {
  id: MediumId
  label: string
  /** Frame width, and the height that a new screen starts with, in CSS pixels. */
  width: number
  minHeight: number
  pointer: 'touch' | 'mouse'
  /** Smallest comfortable hit target in CSS pixels. */
  minTarget: number
  chrome: string
  navigation: string
  layout: string
  density: string
}

export const MEDIA: Readonly<Record<MediumId, Medium>> = {
  mobile: {
    id: 'mobile',
    label: 'Mobile',
    width: 390,
    minHeight: 844,
    pointer: 'touch',
    minTarget: 44,
    chrome:
      "The studio draws the time, signal, Wi-Fi, battery and home indicator. Reserve `var(--studio-safe-top, 54px)` above the screen's own top bar and `var(--studio-safe-bottom, 34px)` below its content exactly once, reusing safe-area spacing that is already there. Never draw a second set of system marks or an outer phone frame. App navigation and tab bars stay in the screen source.",
    navigation:
      'One screen at a time. Every screen that is not a root tab has a back control at the top left; root destinations sit in a bottom tab bar of 3 to 5 items.',
    layout:
      'One edge-to-edge column that scrolls vertically, often several viewports long. Scroll horizontally only inside carousels.',
    density: 'Compact. Small type is normal for a screen held about 30 cm from the eye.',
  },
  tablet: {
    id: 'tablet',
    label: 'Tablet',
    width: 834,
    minHeight: 1112,
    pointer: 'touch',
    minTarget: 44,
    chrome:
      "A device status bar stands at the top, then the app's own bar. The device turns to landscape, so never assume a narrow column.",
    navigation:
      'Master and detail is native here: the list on the left, the selected item on the right. A sidebar may replace a tab bar.',
    layout:
      'Two panes, or one column held to a comfortable measure and centred. Never a phone layout scaled up.',
    density: 'Moderate. There is room for a second pane of context.',
  },
  web: {
    id: 'web',
    label: 'Web',
    width: 1440,
    minHeight: 900,
    pointer: 'mouse',
    minTarget: 32,
    chrome:
      'On a browser artboard the studio draws the browser window bar with its tab and address. Reserve `var(--studio-safe-top, 0px)` once and draw no browser chrome. Below it the page owns its full width, normally with a top navigation bar that holds the wordmark, the primary links and the account control.',
    navigation:
      'Persistent top navigation, and a left sidebar where content has sections. Hover states matter.',
    layout:
      'A real grid. Hold text to a readable measure of roughly 60 to 75 characters inside the wider frame; multiple columns and side-by-side comparison are normal.',
    density: 'Higher. Tighter rows and tables are legitimate; never use phone proportions.',
  },
  desktop: {
    id: 'desktop',
    label: 'Desktop app',
    width: 1280,
    minHeight: 820,
    pointer: 'mouse',
    minTarget: 28,
    chrome:
      'An application window: a title bar, on macOS with the traffic lights inset at the top left, and usually no browser chrome.',
    navigation:
      'A persistent left sidebar or rail, a main pane and often an inspector on the right. Panes swap their content instead of navigating away. Keyboard shortcuts are shown.',
    layout:
      'Multi-pane, resizable and information-dense: toolbars, split views, and lists that stay while a detail pane changes.',
    density: 'Highest. Wasted vertical space is a cost and small type is correct.',
  },
}

export const DEFAULT_MEDIUM: MediumId = 'mobile'

export const isMediumId = (value: unknown): value is MediumId =>
  typeof value === 'string' && Object.hasOwn(MEDIA, value)

/** The first match decides, so a web and mobile app starts as a phone screen. */
const INSTRUCTION_WORDS: readonly (readonly [RegExp, MediumId])[] = [
  [/\b(?:mobile|phone|iphone|android|ios|react native|expo)\b/, 'mobile'],
  [/\b(?:desktop|macos|windows app)\b/, 'desktop'],
  [/\b(?:tablet|ipad)\b/, 'tablet'],
  [/\b(?:web|website|browser|landing page|responsive)\b/, 'web'],
]

/** The latest words come first: an answer or a correction seldom says again what the design is for. */
export function mediumForInstruction(...instructions: string[]): Medium {
  const named = instructions.flatMap(instruction => {
    const words = instruction.toLowerCase()
    return INSTRUCTION_WORDS.find(([pattern]) => pattern.test(words))?.[1] ?? []
  })
  return MEDIA[named[0] ?? DEFAULT_MEDIUM]
}
