import type { MissionDetail } from '../../../data/initiative-room.model.ts'

/** The setup conversation, until it is through. */
export const isIntake = ({
  surface,
  intakeCompletedAt,
}: Pick<MissionDetail, 'surface' | 'intakeCompletedAt'>) => surface === 'company_setup' && !intakeCompletedAt
