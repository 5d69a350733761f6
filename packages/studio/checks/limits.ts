/** How much of a page is looked at and told: to a reader, or to a comparison, which takes whatever is told newly for new. */
export const LIMITS = {
  reader: { elements: 1500, comparedTexts: 400, findingsPerRule: 12 },
  comparison: { elements: 15_000, comparedTexts: 4000, findingsPerRule: 2000 },
}
