export {}
export { getHtmlAttribute } from './redaction/attribute.ts'
export {
  previewRequestLabel,
  type RedactionOptions,
  redactDiagnosticText,
  redactedFailure,
  workspaceDiagnosticPath,
} from './redaction/redact.ts'
