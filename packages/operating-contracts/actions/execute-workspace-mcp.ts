import { operationActionSchema } from '../operations.ts'
import { defineAction } from './action-definition.ts'

export const operationAction = defineAction({
  type: 'execute_workspace_mcp',
  risk: 'Critical',
  name: 'a business operation',
  payload: operationActionSchema,
  title(payload) {
    const operation = operationActionSchema.safeParse(payload)
    return operation.success ? operation.data.preparation.definition.contract.title : 'Business operation'
  },
})
