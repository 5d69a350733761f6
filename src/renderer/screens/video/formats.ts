import { ASPECT_RATIOS, type AspectRatio } from '@quorvane/operating-contracts'

const SHAPES: Record<AspectRatio, string> = { '9:16': 'Portrait', '16:9': 'Landscape', '1:1': 'Square' }

export const aspectOptions = ASPECT_RATIOS.map(value => ({ value, label: `${value} · ${SHAPES[value]}` }))
