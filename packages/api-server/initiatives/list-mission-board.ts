import { inWorkspace } from '../trpc.ts'
import { missionBoard } from './board.ts'

export const listMissionBoard = inWorkspace.query(({ ctx }) => missionBoard(ctx.store, ctx.workspace.id))
