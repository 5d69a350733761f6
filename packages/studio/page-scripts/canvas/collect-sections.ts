// Reads what an imported design declares: the sections, artboards and notes among its canvas's children.
import type { CanvasArtboard, CanvasSection } from '@shared/studio/canvas.ts'
import { isRecord } from '@shared/studio/record.ts'
import type { ReactElement, ReactNode } from 'react'
import { React } from './react.ts'

interface MarkerProps {
  id?: unknown
  title?: unknown
  subtitle?: unknown
  label?: unknown
  width?: unknown
  height?: unknown
  children?: ReactNode
}

/**
 * Rendered by themselves these give nothing. They serve as element types that `markers` compares,
 * and their props are read without rendering them.
 */
export const DCSection = (_: MarkerProps) => null
export const DCArtboard = (_: MarkerProps) => null
export const DCPostIt = (_: MarkerProps) => null

export interface DrawnArtboard extends CanvasArtboard {
  content: ReactNode
}
export interface DrawnSection extends CanvasSection {
  artboards: DrawnArtboard[]
}

const DEFAULT_SIZE = { width: 390, height: 844 }
const KEY_SEPARATOR = '\u001f'

const text = (value: unknown) =>
  typeof value === 'string' || typeof value === 'number' ? String(value) : undefined
const list = (value: unknown): unknown[] => (Array.isArray(value) ? value : [])
/**
 * Gives undefined for whatever is no record, so lookups can be nested without checks between them.
 */
const own = (record: unknown, key: string) =>
  isRecord(record) && Object.hasOwn(record, key) ? record[key] : undefined

/**
 * React.Children.forEach walks through arrays but not into fragments, so those are opened here, at
 * any depth. Other wrappers stay closed: a section inside a div is not found.
 */
function flattened(children: ReactNode): ReactNode[] {
  const found: ReactNode[] = []
  React.Children.forEach(children, child => {
    if (child === null || child === undefined || typeof child === 'boolean') return
    if (React.isValidElement<MarkerProps>(child) && child.type === React.Fragment)
      found.push(...flattened(child.props.children))
    else found.push(child)
  })
  return found
}

const markers = (children: ReactNode, type: unknown) =>
  flattened(children).filter(
    (child): child is ReactElement<MarkerProps> => React.isValidElement(child) && child.type === type,
  )

/** `arrangement` is the export tool's saved order, titles, labels and hidden artboards. */
export const collectSections = (children: ReactNode, arrangement?: unknown): DrawnSection[] =>
  markers(children, DCSection).flatMap(({ props }) => {
    // An empty id falls through to the title, and a section with neither is left out. The number 0
    // is a valid id, since it is the text "0" by then.
    const id = text(props.id) || text(props.title)
    return id ? [sectionOf(id, props, own(own(arrangement, 'sections'), id))] : []
  })

function sectionOf(id: string, props: MarkerProps, saved: unknown): DrawnSection {
  const artboards = markers(props.children, DCArtboard).flatMap(({ props: artboard }) => {
    const artboardId = text(artboard.id) || text(artboard.label)
    if (!artboardId) return []
    // Unlike the id, a saved label may be empty: `??` passes over undefined alone.
    const label = text(own(own(saved, 'labels'), artboardId)) ?? text(artboard.label) ?? artboardId
    const size = sizeOf(artboard)
    return [{ id: artboardId, label, ...size, content: artboard.children }]
  })
  const title = text(own(saved, 'title')) ?? text(props.title)
  const subtitle = text(props.subtitle)
  return {
    id,
    ...(title !== undefined && { title }),
    ...(subtitle !== undefined && { subtitle }),
    artboards: arranged(artboards, saved),
    notes: markers(props.children, DCPostIt).flatMap(note =>
      flattened(note.props.children).flatMap(child => text(child) ?? []),
    ),
  }
}

function arranged(artboards: DrawnArtboard[], saved: unknown): DrawnArtboard[] {
  // The ids in source order stand for the state of the source. Adding, removing, renaming or
  // moving an artboard changes this key, and the saved hidden list no longer applies.
  const sourceKey = artboards.map(({ id }) => id).join(KEY_SEPARATOR)
  // What was hidden before the source changed may be another artboard now.
  const hidden = own(saved, 'srcKey') === sourceKey ? list(own(saved, 'hidden')) : []
  const shown = artboards.filter(({ id }) => !hidden.includes(id))
  const order = list(own(saved, 'order'))
  // With a, b, c shown and a saved order of c, x, a, this gives c, a, and the Set below adds b at
  // the end. Unknown ids drop out, and an id saved twice counts once.
  const first = order.flatMap(id => shown.find(artboard => artboard.id === id) ?? [])
  return [...new Set([...first, ...shown])]
}

function sizeOf({ width, height }: MarkerProps) {
  // Zero, NaN and texts such as "100%" give way to the default.
  const size = (value: unknown, fallback: number) => (typeof value === 'number' && value ? value : fallback)
  return { width: size(width, DEFAULT_SIZE.width), height: size(height, DEFAULT_SIZE.height) }
}
