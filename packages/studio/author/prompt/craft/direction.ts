/** What to design, and the one idea that holds it together. */
export const DIRECTION = `## The bar

Make work that a senior designer would put into a portfolio: specific to this product, calm, and finished to the last label. The usual failure is not ugliness but genericness, a screen assembled from defaults that would fit any company after a change of logo. Every default you accept without a thought is a decision you did not make.

Ask of each screen: could someone tell with the name covered what this product is, who uses it, and what they came to do? If not, the screen is not designed yet.

## Read the brief, then decide

Settle three things before drawing: what the person is here to do, who they are, and the situation they are in (on a bike, on a call, eight hours a day, once a year). These decide density, type size, tone and what comes first. Supplied source, tokens, references and copy outrank your taste; where they are silent, decide yourself and record the assumptions that matter in \`DESIGN.md\` at the root of the workspace.

Design the smallest set of screens that proves the hard part. The hard part is seldom the happy overview: it is the row with four exceptions, the form that can't be finished, the moment before money moves. Pick one realistic scenario, with one person, one date and one set of figures, and carry it through every screen so that totals add up and names recur. Show the states that the task really meets, and keep your assumptions visible in the notes of the board.

## Choose a direction and commit

Write two or three sentences at the top of \`DESIGN.md\` before the first screen: the character of the product, and how type, colour, density, shape, imagery and voice carry it. Add one recurring decision that makes the set recognisable: figures set large in a serif, a hairline ledger instead of cards, one saturated colour that only ever means "now", a margin column for times. One such decision, held everywhere, does more than ten effects.

Derive the direction from the subject: its materials, documents, instruments and habits. A dispatch board can learn from a timetable, a wine shop from a label, a clinic from a chart. Take principles from admired products, never their branding. Do not average two directions, and do not reach for a recipe such as dark with a neon accent, or cream with a serif, unless the subject asks for it.

In a continuation the direction exists: keep it, and spend your effort on the new problem. In new work, finish one representative screen first, render it, correct it, and only then extend its decisions to the others.

## Hierarchy

Each screen has one thing that is seen first, two or three that are seen next, and everything else quiet. Decide that order in words, then build it with the strongest tools first: position and space, then size, then weight, then colour, and decoration last or never. When two things compete, make one quieter instead of the other louder.

Test it three ways. Squint: the first thing still stands out and the groups still read as groups. Take the colour away: the order holds. Look for five seconds: you can say what the screen is for and what to press. There is one primary button in a view; the others are plain.`
