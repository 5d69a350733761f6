import { sourceCompiler } from '../bundle/source-compiler.ts'

/**
 * Compiles what a page's own compiler would have: the scripts of a page share their top-level names, so they stay
 * plain scripts, with `var`.
 */
export function compilePageScript(source: string, name: string, storedPath: string): string {
  const ts = sourceCompiler()
  const { outputText, diagnostics = [] } = ts.transpileModule(source, {
    fileName: `${name}.tsx`,
    reportDiagnostics: true,
    compilerOptions: {
      target: ts.ScriptTarget.ES5,
      jsx: ts.JsxEmit.React,
      module: ts.ModuleKind.None,
      // Without it a loop over a Set or a Map would find nothing.
      downlevelIteration: true,
      alwaysStrict: false,
      ignoreDeprecations: '6.0',
    },
  })
  const fault = diagnostics.find(({ category, file }) => category === ts.DiagnosticCategory.Error && file)
  if (fault) {
    const [line] = ts.flattenDiagnosticMessageText(fault.messageText, ' ').split('\n')
    throw new Error(`JSX transpile failed (${name}): ${line || 'unknown'}`)
  }
  return `${outputText}\n//# sourceURL=quorvane-studio:///${storedPath}\n`
}
