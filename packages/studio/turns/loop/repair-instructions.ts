import type { VisualReview } from '../../author/index.ts'

/** Authors like to mend the file that looks like the application's root, which the canvas never shows. */
const renderedSourceTargets = (sourcePaths: readonly string[]) => [
  'Rendered source paths:',
  ...(sourcePaths.length
    ? sourcePaths.map(path => `- ${path}`)
    : ['- (none discovered)', 'Create one or more default-exported screens/*.tsx entries.']),
  'Changing App.jsx, App.tsx, index.html, or another non-rendered root does not affect the canvas.',
]

export const mechanicalRepairInstruction = (
  diagnostics: readonly string[],
  sourcePaths: readonly string[],
): string =>
  [
    'MECHANICAL VALIDATION FAILED',
    'Edit the existing workspace in place. Preserve working parts and repair only the failures below. Do not regenerate the workspace wholesale.',
    '',
    ...renderedSourceTargets(sourcePaths),
    '',
    ...diagnostics.map((diagnostic, index) => `${index + 1}. ${diagnostic}`),
  ].join('\n')

export const visualRepairInstruction = ({ findings }: VisualReview, sourcePaths: readonly string[]): string =>
  [
    'VISUAL REVIEW FINDINGS',
    'Edit the existing workspace in place and preserve working parts. Do not regenerate the workspace wholesale.',
    '',
    ...renderedSourceTargets(sourcePaths),
    '',
    findings
      .filter(({ severity }) => severity === 'blocking')
      .map(({ dimension, screenId, evidence, repair }, index) =>
        [
          `${index + 1}. [${dimension}] ${screenId ?? 'whole set'}`,
          `Evidence: ${evidence}`,
          `Repair: ${repair}`,
        ].join('\n'),
      )
      .join('\n\n'),
  ].join('\n')
