export interface WrittenAttribute {
  /** Lower case. */
  name: string
  /** As written, entities and all; none for a bare attribute. */
  value?: string
  /** Where the value stands in the text. */
  start: number
}

const ATTRIBUTE = /\s*([^\s=]*)\s*(?:=\s*(?:"([^"]*)(?:"|$)|'([^']*)(?:'|$)|(\S*)))?/dy

/** The attributes between a tag's name and its closing ">", in their order. */
export function* writtenAttributes(tagAttrs: string): Generator<WrittenAttribute> {
  const attribute = new RegExp(ATTRIBUTE)
  while (attribute.lastIndex < tagAttrs.length) {
    const match = attribute.exec(tagAttrs)
    if (!match?.[0]) return
    const position = [2, 3, 4].find(group => match[group] !== undefined)
    yield {
      name: match[1]!.toLowerCase(),
      ...(position && { value: match[position]! }),
      start: position ? match.indices![position]![0] : 0,
    }
  }
}

/** One attribute's value as written; null when absent, '' when bare. The first of two equal names wins. */
export function getHtmlAttribute(tagAttrs: string, attrName: string): string | null {
  const wanted = attrName.toLowerCase()
  for (const { name, value } of writtenAttributes(tagAttrs)) if (name === wanted) return value ?? ''
  return null
}
