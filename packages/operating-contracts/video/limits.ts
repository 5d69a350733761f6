// Apart from the document, for what cuts films and checks no documents.
export const ASPECT_RATIOS = ['9:16', '16:9', '1:1'] as const
export type AspectRatio = (typeof ASPECT_RATIOS)[number]

export const MOST_SCENES = 40
export const MOST_TAKES = 30
