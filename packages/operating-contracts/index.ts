export * from './actions/index.ts'
export * from './executions.ts'
export * from './operations.ts'
export * from './work.ts'
