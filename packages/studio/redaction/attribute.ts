/**
 * Reads one attribute from the text between a tag's name and its closing ">". Null when absent, '' when bare;
 * entities stay as written and the first of two equal names wins, as in a browser.
 */
export function getHtmlAttribute(tagAttrs: string, attrName: string): string | null {
  const wanted = attrName.toLowerCase()
  const attribute = /\s*([^\s=]*)\s*(?:=\s*(?:"([^"]*)(?:"|$)|'([^']*)(?:'|$)|(\S*)))?/y
  while (attribute.lastIndex < tagAttrs.length) {
    const match = attribute.exec(tagAttrs)
    if (!match?.[0]) return null
    if (match[1]?.toLowerCase() === wanted) return match[2] ?? match[3] ?? match[4] ?? ''
  }
  return null
}
