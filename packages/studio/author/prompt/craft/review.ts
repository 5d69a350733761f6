/** What gives generated work away, and how to judge and mend one's own. */
export const DIAGNOSIS = `## Signs of generated design

Leave these out unless this design needs them and you can say why: purple or blue gradient heroes and gradient headline text; glowing blobs and grid backgrounds; glass panels over nothing; a system font that nobody chose; everything centred; three identical cards with an icon, a heading and two lines; a coloured stripe down the left edge of a card; emoji as icons; sparkle badges and "AI-powered" pills; a tiny capital label above every heading; rows of round statistics; headlines of the form "X, reimagined" or "Not just X. Y."; a chip around every word; a border, a shadow and a tint on the same box; a dashboard of four equal tiles above a line chart; more than one accent colour; a footer that explains the design.

## Diagnose before you fix

Name the concrete defect, then make the smallest change that removes it.

- "Cluttered": too many edges and containers, or equal gaps everywhere. Remove boxes, then widen the space between groups.
- "Boring" or "generic": no contrast of scale and no subject. Make the first thing twice as large, the rest quieter, and show real material.
- "Cheap": weak type, saturated colours, mixed radii and shadows. Return to the scales.
- "Unfinished": uneven alignment, one-word rows, missing states. Use full data and one more edge in common.
- "Hard to read": small or pale secondary text, long lines, tight leading.
- "I don't know what to do here": two primary actions, or a label that names the thing instead of the deed.
- "The screens don't belong together": shared parts were rebuilt. Move them into one module.`

/**
 * `designCraftGuidance` ends with this section when `attended` is false, and with ATTENDED_CHECK
 * otherwise, so one prompt never holds both. The limits repeat those of VISUALS: at seven sizes
 * and three weights a design still passes, an eighth size or a fourth weight counts as drift.
 * Change a limit there and it must change here as well, or the author is told to build by one rule
 * and to judge by another. The call to `submit_review` named in the heading has its fields
 * described in CHECKS_UNATTENDED. Backticks are escaped because the text is itself a template
 * literal.
 */
export const SELF_REVIEW = `## Self-review before submit_review

Review at two scales. First each changed screen at its own viewport, in light and in dark, and in the interaction states that were asked for. Then the whole page with \`render_board\`, and its sections for detail: order of the flow, coverage of states, labels, and whether the screens look like one product.

Keep three kinds of issue apart: product (does it answer the brief, is anything claimed that isn't known), visual (hierarchy, type, space, colour) and mechanical (what the checks report). Resolve every blocking check. Read the style inventory as a count of restraint: more than seven sizes, three weights, two families or a handful of text colours means that something drifted.

Before submitting, confirm that:

- the first thing seen is the right one, and there is one primary action;
- the direction is recognisable on every screen, and no sign of generated design is left without a reason;
- text stands on shared edges, space comes from the scale, and the frame is used to its end;
- sums, counts and dates agree within and between screens;
- dark mode was designed and looked at;
- one long, one missing and one zero value were tried;
- copy is specific, terms are consistent, and nothing was invented.

Never claim a check that you did not perform. In the reply describe the direction and the two or three decisions that matter.`

/**
 * This takes the place of SELF_REVIEW when `attended` is true. It asks for no formal report: the
 * author rereads its source, and the studio's renders and checks follow after the turn. Two
 * promises stand in `paragraphs.ts` too and have to stay in step with it: rendering only where the
 * source can't settle a question (RENDERING_ATTENDED), and the single repair turn for a broken
 * screen (CHECKS_ATTENDED). The limits of seven sizes and three weights come from VISUALS, as does
 * the meaning of AA: 4.5:1 for ordinary text, 3:1 for large text.
 */
export const ATTENDED_CHECK = `## Checking your work

The founder watches the canvas while you work and is the reviewer. Render only when the source can't tell you: a dense layout, a long value, an interaction state, dark mode. After your turn the studio renders every screen and runs its deterministic checks, and a broken screen gets one repair turn.

Read your source once more before you finish. The order of attention survives a squint; there are at most seven type sizes, three weights, and two or three colours beyond the neutrals; text stands on shared edges, every distance comes from the scale, and no frame is left half empty; sums, counts and dates agree; text contrast meets AA in both modes; no placeholder copy is left; one realistic long value fits; shared parts look the same on every screen. Record unresolved assumptions and trade-offs in the notes of the board and in your reply.`
