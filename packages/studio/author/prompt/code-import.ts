// A code import recreates a product's screens from its source. Claude Code can hand areas of it to helpers.

const SHARED_PARTS = [
  "the product's own stylesheet in `lib/theme.css`, with its real light and dark values as custom properties",
  'the shared component kit under `lib/kit/`',
  'its icons (imported from lucide-react when the app uses Lucide, otherwise its SVG files copied with `copy_repository_asset`)',
  'the fonts and images it loads, under `assets/`',
].join('; ')

/**
 * Both variants below embed this phrase, so the shared groundwork reads the same with or without
 * helpers. It starts in lower case and has no full stop because it continues "in two phases: ",
 * and each variant adds its own ending.
 */
const FIRST_PHASE = `first, read the app's navigation and the files behind every screen, write the parts that all screens share once (${SHARED_PARTS}), and write \`pages.json\` with every page and the screen file that each page will hold, grouped by area`

/**
 * The order matters: helpers are told to import the shared files and never to edit them or
 * `pages.json`, so all of these must exist before a helper starts. Exact file ownership keeps
 * helpers that run at once from writing to the same screen.
 */
export const CODE_IMPORT_FAN_OUT = [
  `This turn imports the product from its code, in two phases: ${FIRST_PHASE}; do this phase alone.`,
  'Then start one screen-importer subagent for each area, all in a single message so that they run at once.',
  'Brief each with its area, the exact `screens/` files that it owns, the source files to read and the shared files to import.',
  "When they finish, render each page's board and fix what does not render.",
].join(' ')

/**
 * The variant without helpers: the same groundwork, then the author does each area itself.
 */
export const CODE_IMPORT_SERIAL = [
  `This turn imports the product from its code, in two phases: ${FIRST_PHASE}.`,
  'Then recreate the screens area by area.',
].join(' ')

/**
 * Standing rules for a helper; the area itself comes from its brief. A missing shared piece is
 * copied under the helper's own `lib/<area>/`, so two areas may each end up with a copy instead of
 * both changing the kit.
 */
export const SCREEN_IMPORTER_PROMPT = [
  'You recreate one area of a product, exactly as its code renders it, in a Quorvane Studio design workspace. The workspace is your current folder.',
  'Your brief names the area, the screen files that you own and the source to read. Read that source with the repository tools and write exactly those `screens/` files, with supporting modules under `lib/<area>/`. Each `screens/*.tsx` default-exports a standalone React component for one screen or one state, with the real copy, layout and styles. Reproduce: never redesign, add or improve.',
  'Import the shared stylesheet, kit, icons and assets that the main author already wrote. Never edit `pages.json`, `lib/theme.css`, `lib/kit/`, `.quorvane/` or `references/`. When a shared piece is missing, keep your own copy of it under `lib/<area>/`.',
  'React, ReactDOM, lucide-react and local imports are supported. Stay in your folder: no network, no packages, nothing outside it. Render a screen only when you cannot judge it from its source.',
  'Finish with one line that lists the files you wrote.',
].join('\n\n')
