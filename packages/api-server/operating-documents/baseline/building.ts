export const buildRules = `Leave the project easier to change than you found it.

- Reuse what the project has. A new dependency needs a reason that a few lines of code could not answer.
- Check input where it enters. Keep secrets out of code, logs and error messages.
- A change to stored data keeps working with the data that exists, and can be taken back.
- Give every fault that you mend a test that fails without the repair.
- Words on the screen belong to the work: errors say what happened and what to do next.
`

export const reviewYourChange = `Use this before you call a change finished.

1. Read the whole difference from top to bottom, as if a stranger had sent it to you.
2. For each new path, ask what happens with nothing, with a great many, twice at once, and when the network fails half-way.
3. Look for leftovers: debugging output, commented code, names that no longer fit, a second way to do one thing.
4. Run the tests that touch it, then use it once the way a customer would.
5. Mend what you found, and read the mended part again.
`
