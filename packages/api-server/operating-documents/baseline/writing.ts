export const researchQuestion = `Use this when an answer depends on facts outside the company.

1. Write down the decision that the answer is for, and what would tip it either way.
2. Go to the first source: the price page, the law, the data itself. An article about it is only a pointer.
3. Look for the best evidence against what you expect to find.
4. Stop when another source would no longer change the decision.
5. Answer in two sentences, then the evidence with links and dates, then what remains unknown.
`

export const writeForCustomers = `Use this for any text that a customer will read: a page, a letter, an answer, an advertisement.

1. Name the one reader and the one thing they should know or do afterwards.
2. Begin with what it means for them. The company's own news comes later, if at all.
3. Use the words that customers use, and one concrete example instead of three adjectives.
4. Promise only what the company does today. Leave out invented figures, praise and deadlines.
5. Read it aloud, and cut what you would not say to someone across a table.
`
