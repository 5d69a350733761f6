export { Integrations } from './Integrations.tsx'
