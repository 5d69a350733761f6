import { operationActionSchema } from '../operations.ts'
import { defineAction } from './action-definition.ts'

export const operationAction = defineAction({
  type: 'execute_workspace_mcp',
  risk: 'Critical',
  name: 'a business operation',
  payload: operationActionSchema,
  subject(payload) {
    const { data } = operationActionSchema.safeParse(payload)
    return data ? `${data.preparation.definition.contract.title}: ${data.preparation.target.label}` : null
  },
  title(payload) {
    const operation = operationActionSchema.safeParse(payload)
    return operation.success ? operation.data.preparation.definition.contract.title : 'Business operation'
  },
})
