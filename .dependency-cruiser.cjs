// The import directions of the house: downwards only, in no circle.
const FOUNDATION = '^src/renderer/(lib|data|components)/'
/**
 * These constants are regular expressions, tested against a module's path from the root of the
 * repository. The closing slash matters: src/renderer/conversation/room.tsx belongs to the kit,
 * src/renderer/conversations/room.tsx would not. The kit stands on both sides of the rules below.
 * As the importer it may reach itself and the three folders of FOUNDATION, so an import of
 * src/renderer/screens/ from here breaks two rules at once: only-routes-know-screens and
 * conversation-kit-above-the-foundation. As the imported side it is closed to lib, data and
 * components. A folder added to FOUNDATION changes what the kit may take and what may not take the
 * kit.
 */
const CONVERSATION = '^src/renderer/conversation/'
/**
 * Matches two kinds of path: a name that ends in .test.ts or .test.tsx, and whatever lies in a
 * folder called testing, such as packages/api-server/testing/test-server.ts. The dollar sign binds
 * the first alternative alone. The rules use it as pathNot of their from side, so it frees the
 * importer and says nothing of who may import a test. Rules that leave it out hold for tests too:
 * a test in src/main/ that imports from src/renderer/ still breaks main-knows-no-screen, and a
 * circle through a test is still a circle. The last rule has a narrower pattern of its own.
 */
const TEST = '[.]test[.]tsx?$|/testing/'

/** @type {import('dependency-cruiser').IConfiguration} */
module.exports = {
  forbidden: [
    {
      name: 'no-circles',
      severity: 'error',
      comment: 'Types count too: a type that two files share belongs to neither, but below both.',
      from: {},
      to: { circular: true },
    },
    { name: 'no-unresolved', severity: 'error', from: {}, to: { couldNotResolve: true } },
    {
      name: 'shared-knows-nothing',
      severity: 'error',
      from: { path: '^src/shared/', pathNot: TEST },
      to: { pathNot: '^src/shared/' },
    },
    {
      name: 'main-knows-no-screen',
      severity: 'error',
      from: { path: '^src/main/' },
      to: { path: '^src/(renderer|preload)/' },
    },
    {
      name: 'preload-knows-shared',
      severity: 'error',
      from: { path: '^src/preload/', pathNot: TEST },
      to: { pathNot: '^src/(preload|shared)/' },
    },
    {
      name: 'renderer-rooms',
      comment:
        'The renderer takes shared records, the contracts, the code of cuts and, from the server, types alone.',
      severity: 'error',
      from: { path: '^src/renderer/', pathNot: TEST },
      to: { path: '^(src/(main|preload)|packages/(?!operating-contracts/|video-cut/|api-server/))' },
    },
    {
      name: 'renderer-server-types-only',
      severity: 'error',
      from: { path: '^src/renderer/', pathNot: TEST },
      to: { path: '^packages/api-server/', dependencyTypesNot: ['type-only'] },
    },
    {
      name: 'renderer-has-no-node',
      severity: 'error',
      from: { path: '^(src/(renderer|preload|shared)|packages/video-cut)/', pathNot: TEST },
      to: { dependencyTypes: ['core'] },
    },
    {
      name: 'only-routes-know-screens',
      severity: 'error',
      from: { path: [FOUNDATION, CONVERSATION] },
      to: { path: '^src/renderer/(screens/|routes)' },
    },
    {
      name: 'conversation-kit-above-the-foundation',
      comment: 'What every agent room embeds: it takes lib, data and components, and only rooms take it.',
      severity: 'error',
      from: { path: CONVERSATION, pathNot: TEST },
      to: { path: '^src/renderer/', pathNot: [FOUNDATION, CONVERSATION] },
    },
    {
      name: 'foundation-below-the-conversation-kit',
      severity: 'error',
      from: { path: FOUNDATION, pathNot: TEST },
      to: { path: CONVERSATION },
    },
    {
      name: 'lib-below-data-below-screens',
      severity: 'error',
      from: { path: '^src/renderer/lib/', pathNot: TEST },
      to: { path: '^src/renderer/(data|components)/' },
    },
    {
      name: 'features-do-not-know-each-other',
      severity: 'error',
      from: { path: '^src/renderer/screens/([^/]+)/', pathNot: TEST },
      to: { path: '^src/renderer/screens/', pathNot: ['^src/renderer/screens/$1/', '/embed[.]tsx?$'] },
    },
    {
      name: 'packages-know-no-application',
      severity: 'error',
      from: { path: '^packages/', pathNot: TEST },
      to: { path: '^src/(?!shared/)' },
    },
    {
      name: 'packages-stand-alone',
      severity: 'error',
      from: { path: '^packages/([^/]+)/', pathNot: TEST },
      to: {
        path: '^packages/',
        pathNot: ['^packages/$1/', '^packages/operating-contracts/', '^packages/api-server/'],
      },
    },
    {
      name: 'server-types-only',
      comment: 'What talks to the API server takes its router type, never its code.',
      severity: 'error',
      from: { path: '^packages/(?!api-server/)', pathNot: TEST },
      to: { path: '^packages/api-server/', dependencyTypesNot: ['type-only'] },
    },
    {
      name: 'one-door-for-bridge-calls',
      comment:
        'The platform is made once, and its raw bridge goes to the gate: handleDesktopIpc is the only way.',
      severity: 'error',
      from: { path: '^src/main/', pathNot: ['^src/main/main[.]ts$', '[.]test[.]ts$'] },
      to: { path: '^packages/desktop-platform/', dependencyTypesNot: ['type-only'] },
    },
  ],
  options: {
    doNotFollow: { path: 'node_modules' },
    exclude: { path: '(^|/)(dist|fixtures|node_modules/[.]cache)/' },
    tsPreCompilationDeps: true,
    tsConfig: { fileName: 'tsconfig.renderer.json' },
    enhancedResolveOptions: {
      exportsFields: ['exports'],
      conditionNames: ['import', 'node', 'default', 'types'],
    },
    cache: { folder: '.cache/depcruise', strategy: 'content' },
  },
}
