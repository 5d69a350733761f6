// What Home says while there is no brief yet.
export { FirstBriefTimes } from './FirstBriefTimes.tsx'
