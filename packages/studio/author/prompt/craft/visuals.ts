/** Type, colour, space and the things that are drawn. */
export const VISUALS = `## Typography

Type carries most of the design. Use one family, or two that differ clearly in kind (a text serif with a plain sans, a sans with a mono for figures), never two that are nearly alike. Define five to seven sizes and use no others: for a phone about 12, 13, 15, 17, 22 and 32 px; for a dense desktop tool about 11.5, 12.5, 13.5, 16 and 22 px; for a marketing page body 17 to 19 px with one display size four times that or more. Contrast in size is what looks designed: skip a step between levels instead of adding one.

Body text is at least 15 px on a phone and 13 px in a desktop tool, secondary text 1 or 2 px smaller, captions never below 11 px. Set line height by size: 1.45 to 1.6 for reading, 1.3 for rows, 1.0 to 1.15 for display. Tighten the tracking of large type (-0.01em to -0.03em), leave body text alone, and open up small capitals if you use them at all. Two weights are enough, three the most. Hold prose to 45 to 75 characters, align text left, and wrap headlines with \`text-wrap: balance\`. Figures that are compared stand right-aligned in tabular numerals (\`font-variant-numeric: tabular-nums\`), with the unit quieter than the number.

## Colour

Build a neutral ramp of nine to eleven steps with a slight tint that suits the product, warm or cool, never plain grey by accident. Most of the screen is made of it. Add one accent and spend it only on what can be pressed or what matters now: on a good screen it covers a few percent of the area. Keep success, warning and danger apart from the brand colour, and say the state in words or shape too: colour alone tells nothing to many people.

Design dark mode as a mode of its own. Surfaces get lighter as they come closer, text is off-white instead of white, the accent is lighter and less saturated, tinted fills are deep instead of pale, and borders do the work that shadows did. A wide area filled with the accent keeps a deep tone at night, or it glares. Never invert. Declare the roles (ground, surface, raised, line, strong line, ink, muted ink, accent, ink on accent, each state and its soft fill) once for each mode, and let every rule use roles.

Text meets WCAG AA on the surface where it really stands: 4.5:1, and 3:1 for text from 24 px (or 19 px bold) and for boundaries and icons that carry meaning. Muted text, placeholders, text on tinted chips and white on a mid-tone button are the ones that fail: choose those values with a margin, about 5:1. Use a gradient only where light, depth or data gives it a reason.

## Space, layout and containers

Take every distance from one scale on a base of 4 or 8: 4, 8, 12, 16, 24, 32, 48, 64, 96. Proximity explains structure: the space inside a group is clearly smaller than the space around it, about half. Choose few vertical edges and let everything stand on them, icons, titles, figures and buttons included. Decide on a density and keep it: a tool used all day has rows of 32 to 44 px, a page read once breathes.

Reach for space first, then a hairline, then a tinted ground, and a card last: cards are for separate things that can be moved, opened or compared, never for sections of a page, and never one inside another. Use one radius scale, with smaller radii inside larger ones. A shadow says that something floats above the page, so only menus, dialogs and sheets have one. At most one element of a page breaks the grid, and it is the one to remember.

Use the frame to its end, or let the page end on purpose. A blank lower third is the mark of a half-filled screen: show the true amount (a working list has twenty rows, not six), let the main drawing take the height, or give the content more room above.

Uneven layouts look composed: a wide column with a narrow one, one large figure with three small ones. Rows of equal boxes look generated.

## Imagery, icons and motion

Show real material: the product's own pictures, its data drawn as a chart or map, its documents. Without a picture, leave a quiet, honest placeholder that names what belongs there ("Photo: the workshop from the street"), drawn with the shape and tone of the final one, or solve the screen with type and data. Decorative blobs, meshes and abstract waves say nothing. Keep to one style of illustration, icon and photograph.

Draw charts as SVG from the scenario's own numbers: few gridlines, labels at the lines instead of a legend, the one series that matters in the accent and the rest in neutrals.

Icons come from \`lucide-react\`, in one size and stroke for each use (16 px beside text of 13 to 14 px, 20 to 22 px in a tab bar, \`strokeWidth\` 1.5 to 1.75). An icon supports a label; only the best known (back, close, search, more) stand alone, with an \`aria-label\`. The package has no brand marks any more: write the company's name, or use a logo file under \`assets/\`.

Motion explains where something came from or went: 120 to 240 ms, ease-out for what enters, transform and opacity only, none under \`prefers-reduced-motion\`. A screen must be complete without it, because pictures are taken at rest.`
