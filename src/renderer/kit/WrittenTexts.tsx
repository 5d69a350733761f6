import { inline, Markdown, MarkdownLite } from '../components/markdown/Markdown.tsx'
import { Section } from '../components/Section.tsx'

const DOCUMENT = `# Refunds
What we promise a customer who wants their money back, and **who decides** it. See [the policy](https://example.com).

## When we refund
1. Within *14 days*, always.
2. Later, if the product was faulty:
   - ask for a picture
   - offer a replacement first
     1. by mail
3. Never in \`cash\`.

- One plain point
- Another, with a long line that goes on until it has to wrap, so that the marker can be seen to hang beside the text

### Amounts
| Plan | Refund | Note |
|:--|--:|:-:|
| Monthly | $12.00 | full |
| Yearly | $96.50 | by month |

> We would rather lose the sale than the customer.

\`\`\`ts
const refund = (order: Order) => order.paid - order.used
\`\`\`

---
Agreed in March.`

const REPLY = `I found three causes: 1. The form asks twice. 2. The price shows late. 3. It is slow on phones.
### Next
- Fix: - the form. - the price
| | |
|-|-|
| Visits | 1,204 |
| Orders | 31 |
Tell me which one first. <b>HTML stays text.</b>`

/** The texts that agents and founders write, as a document and as a reply in a timeline. */
export const WrittenTexts = () => (
  <>
    <Section label="A document">
      <Markdown md={DOCUMENT} />
    </Section>
    <Section label="An agent’s reply">
      <MarkdownLite md={REPLY} />
    </Section>
    <Section label="A label">{inline('1. **Ship** the `checkout`, *then* measure')}</Section>
  </>
)
