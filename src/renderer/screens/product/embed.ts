// What other screens may show of the company's work items.
export { WorkStatusIcon } from './WorkStatusIcon.tsx'
