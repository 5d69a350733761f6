// Captions are burned into the export; the preview draws them by the same code.

export const plainLines = (text: string) => text.replace(/\r\n?/g, '\n')

/** Breaks a caption at spaces, and words that are wider than a line between their characters. */
export function wrapCaption(caption: string, width: number, measure: (text: string) => number): string[] {
  const lines: string[] = []
  for (const paragraph of plainLines(caption).split('\n')) {
    let line = ''
    const finish = () => {
      if (line) lines.push(line)
      line = ''
    }
    for (const word of paragraph.split(/\s+/).filter(Boolean)) {
      const longer = line ? `${line} ${word}` : word
      if (measure(longer) <= width) {
        line = longer
        continue
      }
      finish()
      for (const character of word) {
        if (line && measure(line + character) > width) finish()
        line += character
      }
    }
    finish()
  }
  return lines
}

const FROM_THE_RIGHT = /[\p{sc=Arabic}\p{sc=Hebrew}\p{sc=Syriac}\p{sc=Thaana}\p{sc=Nko}\p{sc=Adlam}]/u

/** By its first letter, as browsers tell it: a full stop follows the last word, on whichever side that is. */
const directionOf = (text: string) => (FROM_THE_RIGHT.test(/\p{L}/u.exec(text)?.[0] ?? '') ? 'rtl' : 'ltr')

const SMALLEST = 16
const LINE = 1.3

/** Fits the caption into a frame once; the answer paints it on every picture. */
export function captionPainter(
  context: CanvasRenderingContext2D,
  caption: string,
  width: number,
  height: number,
): () => void {
  if (!caption.trim()) return () => {}
  const fontOf = (size: number) => `600 ${size}px sans-serif`
  const linesAt = (size: number) => {
    context.save()
    context.font = fontOf(size)
    const lines = wrapCaption(caption, width * 0.84, text => context.measureText(text).width)
    context.restore()
    return lines
  }
  let size = Math.round(width * 0.045)
  let lines = linesAt(size)
  while (lines.length * size * LINE > height * 0.65) {
    if (size <= SMALLEST) throw new Error('A scene caption is too long to fit. Shorten it before exporting.')
    size -= 1
    lines = linesAt(size)
  }

  const lineHeight = size * LINE
  const margin = size * 0.55
  const boxHeight = lines.length * lineHeight + 2 * margin
  const top = height * 0.92 - boxHeight
  return () => {
    context.save()
    context.fillStyle = 'rgb(0 0 0 / 0.76)'
    context.fillRect(width * 0.06, top, width * 0.88, boxHeight)
    context.font = fontOf(size)
    context.fillStyle = 'white'
    context.textAlign = 'center'
    context.textBaseline = 'middle'
    context.direction = directionOf(caption)
    for (const [index, line] of lines.entries())
      context.fillText(line, width / 2, top + margin + lineHeight * (index + 0.5))
    context.restore()
  }
}
