/*
 * Draws chosen artboards of an imported page at the places that the canvas gives for them. Each
 * host finds its content by a `section/artboard` key and holds it in an error boundary, which the
 * static board uses as well. Once the hosts are in the document, an event on the window says so.
 */
import type { CanvasHost } from '@shared/studio/canvas.ts'
import type { ReactNode } from 'react'
import type { DrawnSection } from './collect-sections.ts'
import { h, React } from './react.ts'

const FAILURE_STYLE = {
  padding: 16,
  font: '13px/1.4 system-ui, -apple-system, sans-serif',
  color: '#8a2d2d',
}

/** One failing artboard leaves the others standing. */
export class ArtboardBoundary extends React.Component<{ children?: ReactNode }, { failure?: string }> {
  override state: { failure?: string } = {}

  /**
   * React calls this when something below throws while rendering. Nothing resets the state, so the
   * message stays until the boundary is mounted anew.
   */
  static getDerivedStateFromError(error: unknown) {
    return { failure: error instanceof Error ? error.message : String(error) }
  }

  override render() {
    const { failure } = this.state
    // Compared with undefined, since an error with an empty message is still a failure.
    return failure === undefined
      ? this.props.children
      : h('div', { 'data-quorvane-error': failure, style: FAILURE_STYLE }, failure)
  }
}

/**
 * An unknown key gives undefined, which leaves its host empty.
 */
export const artboardContent = (sections: DrawnSection[], key: string) =>
  sections
    .flatMap(section => section.artboards.map(({ id, content }) => ({ key: `${section.id}/${id}`, content })))
    .find(artboard => artboard.key === key)?.content

export function BoardHosts({ hosts, sections }: { hosts: CanvasHost[]; sections: DrawnSection[] }) {
  // A layout effect runs after the DOM has the hosts and before the browser paints. The empty list
  // keeps later renders from sending the event again.
  React.useLayoutEffect(() => {
    window.dispatchEvent(new Event('quorvane:hosts-ready'))
  }, [])
  return h(
    React.Fragment,
    null,
    hosts.map(({ id, section, artboard, x, y, width, height, chrome }) =>
      h(
        'div',
        {
          key: id,
          'data-quorvane-screen': id,
          'data-inert': '',
          'data-quorvane-device': chrome ? JSON.stringify(chrome) : undefined,
          style: {
            position: 'absolute',
            left: x,
            top: y,
            width,
            height,
            overflow: 'hidden',
            background: 'transparent',
            boxShadow: 'none',
            contain: 'layout paint style',
          },
        },
        h(ArtboardBoundary, null, artboardContent(sections, `${section}/${artboard}`)),
      ),
    ),
  )
}
