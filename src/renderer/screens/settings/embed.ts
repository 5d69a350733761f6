// What other rooms show of the settings.
export { OperationActionReview } from './operations/OperationActionReview.tsx'
