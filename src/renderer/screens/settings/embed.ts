// What other rooms show of the settings.
export { OperationActionReview } from './business-operations/OperationActionReview.tsx'
