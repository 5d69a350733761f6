import type { ComponentProps } from 'react'

/** What a menu or list is drawn in, beside the page and outside all its landmarks: it brings its own. */
export const FloatingPlace = (props: ComponentProps<'section'>) => <section aria-label="Menu" {...props} />
