// What the theme's author is told. The names of files and fields here are read back by the theme run.
export const THEME_FILE = 'theme.css'
export const SOURCES = 'references'
/**
 * `unsourcedNames` takes a missing file as an empty list and drops entries that aren't text.
 */
export const UNSOURCED_FILE = 'unsourced.json'
/**
 * Here a missing file and an empty list differ: `fontDeclarations` returns null for the first and
 * no declarations for the second.
 */
export const FONTS_FILE = 'fonts.json'

/**
 * Drops `false` and empty parts before joining, so an optional paragraph leaves no gap of blank
 * lines behind.
 */
const paragraphs = (...parts: (string | false)[]) => parts.filter(Boolean).join('\n\n')

/**
 * These rules hold for the author whatever the task is; the prompts below add what is to be done.
 * Each entry becomes one line.
 */
export const THEME_GUIDANCE = [
  `You set the values of one stylesheet, \`${THEME_FILE}\`, in this folder.`,
  'It has three kinds of block: `:root` with the light values and the raw `--palette-*` ramps, `[data-theme="dark"]` with the dark remap of the `--color-*` roles, and the `.text-*` typography classes.',
  'Change values only. Never add, remove or rename a block, custom property, class or property: a stylesheet whose names differ is refused.',
  'A value is plain CSS without `url()`, at-rules or braces. `var()` may only name a custom property that `:root` defines.',
  'Colour roles keep pointing at palette steps through `var()`, in both blocks. Write a literal only where a source gives that very role a value that no palette step holds.',
  'Invent nothing. Values come from the sources. What they leave open you derive from their own values (the nearest step of their scale, a typeface they already use) and list as unsourced. Replace every `unset`.',
  `Work only in this folder. \`${SOURCES}/\` is read-only. Don’t use the network.`,
].join('\n')

/**
 * The keys asked for in the fonts paragraph are the ones that `fontDeclarations` checks: an entry
 * without `declaredIn`, or with another style than the two named, makes it throw. With `fonts`
 * false that paragraph is gone, and the author isn't asked for the file.
 */
export const sourcesPrompt = (fonts: boolean) =>
  paragraphs(
    `The company’s own theme files are under \`${SOURCES}/\`. Read them, then rewrite \`${THEME_FILE}\` so that every name carries the company’s value.`,
    '`--palette-neutral-*` runs from the lightest step (0) to the darkest (900); accent, success, warning and danger are stepped the same way. Put the company’s colours on the steps that they match, and fill the steps between from the same ramp.',
    `When you are done, write \`${UNSOURCED_FILE}\`: a JSON array of the names whose values the sources don’t state, written as "--duration-fast", "dark --color-border" and ".text-label letter-spacing".`,
    fonts &&
      `Also write \`${FONTS_FILE}\`: a JSON array with one entry for each font file that the sources load: {"family": text, "weight": text, "style": "normal" or "italic", "declaredIn": the path of the theme file that loads it, below \`${SOURCES}/\` and without that prefix, "specifier": the font file’s path exactly as that file writes it}. Write \`[]\` when they load none.`,
    'End with one sentence on what you set.',
  )

/** No designer can change the theme: they would take a colour that can't be read out of every screen instead. */
const READABLE =
  'Designs write on `--color-accent` in `--color-bg`, and the other way round: where you set either of them, keep 4.5:1 in both modes, unless the founder asks for that very colour.'

/**
 * The founder's words stand as a paragraph of their own, unchanged, between the task and its
 * limits.
 */
export const changePrompt = (instruction: string) =>
  paragraphs(
    `The founder asks for this change to the theme in \`${THEME_FILE}\`:`,
    instruction,
    `Change only the values that this needs. ${READABLE} End with one sentence on what changed.`,
  )

/**
 * There are no source files to read in this case, so the prompt asks for a value everywhere and
 * says how to derive the rest. Unlike `sourcesPrompt`, it asks for neither of the JSON files.
 */
export const describePrompt = (instruction: string) =>
  paragraphs(
    `This company has no theme yet. Write \`${THEME_FILE}\` from the founder’s description:`,
    instruction,
    `Set every value. Derive what the description leaves open from what it does say: one palette with its steps, one type scale, spacing and radii that belong together, and a dark remap that is designed, not inverted. ${READABLE} End with one sentence on what you set.`,
  )

/**
 * Each problem becomes one bullet under the first line. With an empty list only that line would
 * remain, so call it with at least one problem.
 */
export const repairPrompt = (problems: readonly string[]) =>
  [
    `\`${THEME_FILE}\` is not a valid theme yet. Fix exactly the following and change nothing else:`,
    ...problems.map(problem => `- ${problem}`),
  ].join('\n')
