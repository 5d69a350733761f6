/*
 * Lays sections out below one another, each with its title, subtitle and artboards in rows that
 * wrap. It holds no state and keeps the order in which sections and artboards arrive; notes are
 * not drawn. Each artboard has a frame of its declared size that cuts off what goes beyond it and
 * is the reference for content with absolute positions. The error boundary sits inside that frame,
 * so an artboard that throws shows its message there, and its label and neighbours stay.
 */
import { ArtboardBoundary } from './board-hosts.ts'
import type { DrawnSection } from './collect-sections.ts'
import { h } from './react.ts'

const MUTED = '#6b6258'

/** What an imported page looks like when nothing asks for a part of it. */
export const StaticBoard = ({ sections }: { sections: DrawnSection[] }) =>
  h(
    'div',
    {
      style: {
        boxSizing: 'border-box',
        minHeight: '100vh',
        padding: 48,
        background: '#f0eee9',
        fontFamily: 'system-ui, -apple-system, sans-serif',
      },
    },
    sections.map(({ id, title, subtitle, artboards }, index) =>
      h(
        'section',
        { key: id, style: { marginTop: index ? 64 : 0 } },
        title && h('h2', { style: { margin: 0, fontSize: 20 } }, title),
        subtitle && h('p', { style: { margin: 0, color: MUTED } }, subtitle),
        h(
          'div',
          { style: { display: 'flex', flexWrap: 'wrap', alignItems: 'flex-start', gap: 48, marginTop: 20 } },
          artboards.map(artboard =>
            h(
              'figure',
              { key: artboard.id, style: { width: artboard.width, margin: 0 } },
              h('figcaption', { style: { marginBottom: 8, fontSize: 13, color: MUTED } }, artboard.label),
              h(
                'div',
                {
                  style: {
                    position: 'relative',
                    width: artboard.width,
                    height: artboard.height,
                    overflow: 'hidden',
                    borderRadius: 24,
                    background: '#fff',
                    boxShadow: '0 10px 30px rgba(50,35,20,.12)',
                  },
                },
                h(ArtboardBoundary, null, artboard.content),
              ),
            ),
          ),
        ),
      ),
    ),
  )
