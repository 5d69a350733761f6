// Icons are often drawn from a file of symbols: <use href="icons.svg#search">. A browser does so only for a document of
// the file's own origin, and the frames of the canvas have none. Here the file gets an address that belongs to the frame.
const copies = new Map<string, Promise<string>>()

async function copyOf(file: string): Promise<string> {
  const answer = await fetch(file)
  if (!answer.ok) throw new Error(`${file} can't be read`)
  return URL.createObjectURL(await answer.blob())
}

async function drawSymbol(use: SVGUseElement): Promise<void> {
  const written = use.href.baseVal
  const [file, symbol] = written.split('#')
  if (!file || !symbol || file.startsWith('blob:') || !URL.canParse(file, document.baseURI)) return
  const address = new URL(file, document.baseURI).href
  if (!copies.has(address)) copies.set(address, copyOf(address))
  // A missing file leaves a gap, as it would anywhere.
  const copy = await copies.get(address)!.catch(() => undefined)
  if (copy && use.href.baseVal === written) use.href.baseVal = `${copy}#${symbol}`
}

function drawSymbolsIn(node: Node): void {
  if (node instanceof SVGUseElement) drawSymbol(node)
  else if (node instanceof Element) node.querySelectorAll('use').forEach(drawSymbol)
}

function watch(root: Node): void {
  new MutationObserver(changes => {
    for (const { target, addedNodes } of changes) {
      if (target instanceof SVGUseElement) drawSymbol(target)
      addedNodes.forEach(drawSymbolsIn)
    }
    // No filter: it would pass over the older "xlink:href".
  }).observe(root, { subtree: true, childList: true, attributes: true })
}

if (origin === 'null') {
  watch(document)
  const { attachShadow } = Element.prototype
  Element.prototype.attachShadow = function (options) {
    const root = attachShadow.call(this, options)
    watch(root)
    return root
  }
}
