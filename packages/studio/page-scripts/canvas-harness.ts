// Takes the place of the design canvas in an imported export. Panning, zooming, device frames and saving stay with
// the studio: this only renders, in the mode that the host has set.
import type { CanvasMode } from '@shared/studio/canvas.ts'
import type { ReactNode } from 'react'
import { artboardContent, BoardHosts } from './canvas/board-hosts.ts'
import { collectSections, DCArtboard, DCPostIt, DCSection } from './canvas/collect-sections.ts'
import { h } from './canvas/react.ts'
import { StaticBoard } from './canvas/static-board.ts'

/**
 * The mode is read once, as this script runs; a value set later changes nothing.
 */
const page = globalThis as { __quorvaneCanvasMode?: CanvasMode; __quorvaneCanvasRegistry?: unknown }
const mode = page.__quorvaneCanvasMode

/**
 * A probe draws nothing and leaves its sections on the global object. Otherwise one artboard, the
 * hosts of a board or, with no mode that fits, everything is drawn.
 */
function DesignCanvas({ children }: { children?: ReactNode }) {
  if (mode && 'probe' in mode && mode.probe === true) {
    // The saved arrangement counts only here: the other modes collect without it, so they still
    // find artboards that it hides. React nodes are taken out, which leaves ids, texts and sizes.
    const sections = collectSections(children, mode.state).map(section => ({
      ...section,
      artboards: section.artboards.map(({ content, ...artboard }) => artboard),
    }))
    page.__quorvaneCanvasRegistry = { sections }
    return null
  }
  const sections = collectSections(children)
  if (mode && 'artboard' in mode && typeof mode.artboard === 'string')
    return h(
      'div',
      { style: { position: 'absolute', inset: 0, overflow: 'hidden' } },
      artboardContent(sections, mode.artboard),
    )
  if (mode && 'board' in mode && Array.isArray(mode.board))
    return h(BoardHosts, { hosts: mode.board, sections })
  return h(StaticBoard, { sections })
}

/**
 * An imported page that names one of these components would throw if it were not defined. Their
 * children are not drawn either.
 */
const Nothing = () => null

Object.assign(globalThis, {
  DesignCanvas,
  DCSection,
  DCArtboard,
  DCPostIt,
  TweaksPanel: Nothing,
  TweakSection: Nothing,
  TweakRow: Nothing,
  TweakSlider: Nothing,
  TweakToggle: Nothing,
  TweakRadio: Nothing,
  TweakSelect: Nothing,
  TweakText: Nothing,
  TweakNumber: Nothing,
})
