// A screen written as a plain page: links, forms and new windows lead nowhere, and the page knows its frame's size.
const isOnThisPage = (address: string) => {
  if (!/^#./.test(address)) return false
  const id = address.slice(1)
  try {
    return Boolean(document.getElementById(id) ?? document.getElementById(decodeURIComponent(id)))
  } catch {
    return false
  }
}

document.addEventListener(
  'click',
  event => {
    const target = event.composedPath().find(place => place instanceof Element)
    const address = target?.closest('a[href]')?.getAttribute('href')
    if (address == null || isOnThisPage(address)) return
    event.preventDefault()
    event.stopPropagation()
  },
  true,
)
document.addEventListener('submit', event => event.preventDefault(), true)
window.open = () => null

const tellSize = () => {
  const { style } = document.documentElement
  style.setProperty('--tessaloom-preview-width', `${innerWidth}px`)
  style.setProperty('--tessaloom-preview-height', `${innerHeight}px`)
}
tellSize()
addEventListener('resize', tellSize)
