import type { ExtraProps } from 'react-markdown'

export type Element = NonNullable<ExtraProps['node']>
export type Node = Element['children'][number]

export const element = (tagName: string, children: Node[], className?: string): Element => ({
  type: 'element',
  tagName,
  properties: className ? { className: [className] } : {},
  children,
})

export const text = (value: string): Node => ({ type: 'text', value })
