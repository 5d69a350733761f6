export { useWaitingElsewhere } from './Waiting.tsx'
