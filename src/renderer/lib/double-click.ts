import type { MouseEvent } from 'react'

/** The second half of a double-click is no answer to a question that the first half has raised. */
export const isDoubleClick = ({ detail }: Pick<MouseEvent, 'detail'>) => detail > 1
