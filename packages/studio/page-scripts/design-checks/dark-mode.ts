const LARGEST_SAMPLE = 200

// An element on its way to a colour still shows the old one. The id makes the rule win over any of the page's own.
const STILL = ['', '::before', '::after']
  .map(pseudo => `:is(*, #quorvane-still)${pseudo} { transition: none !important }`)
  .join('\n')

function sample(): string {
  return [document.body, ...document.body.querySelectorAll('*')]
    .slice(0, LARGEST_SAMPLE)
    .map(element => {
      const { color, backgroundColor } = getComputedStyle(element)
      return `${color}/${backgroundColor}`
    })
    .join(';')
}

/** Whether the other colour mode changes nothing. Leaves the page as it was. */
export function looksTheSameInBothModes(): boolean {
  const root = document.documentElement
  const mode = root.getAttribute('data-theme')
  const still = new CSSStyleSheet()
  still.replaceSync(STILL)
  document.adoptedStyleSheets = [...document.adoptedStyleSheets, still]
  try {
    const before = sample()
    root.setAttribute('data-theme', mode === 'dark' ? 'light' : 'dark')
    return sample() === before
  } finally {
    if (mode === null) root.removeAttribute('data-theme')
    else root.setAttribute('data-theme', mode)
    // The old colours have to be in place before transitions are back, or they would start now.
    void root.offsetHeight
    document.adoptedStyleSheets = document.adoptedStyleSheets.filter(sheet => sheet !== still)
  }
}

export const DARK_MODE_FINDING = {
  rule: 'dark-mode',
  severity: 'blocking',
  selector: 'html',
  text: '',
  detail: 'Dark mode renders identically to light mode',
} as const
