/*
 * Shows one long Markdown sample, either complete from the start or growing as a streamed reply
 * would. The address decides which: its query gives the number of copies, and an effect then moves
 * the end of the visible slice forward until the text is complete.
 */
import { useEffect, useState } from 'react';
import { ScrollView } from 'react-native';
import { Header } from '../../../app/components/layout/Header.tsx';
import { Screen } from '../../../app/components/layout/Screen.tsx';
import { Markdown } from '../../../app/components/Markdown/Markdown.tsx';

/**
 * Inside the template literal a doubled backslash gives Markdown a single one, and each backtick
 * is escaped so that it doesn't end the string. The last formula leaves its brace open on purpose,
 * as its own text says.
 */
const sample = `## A plan for *Venice*

"Three days," she said -- it's enough... Here is **what you *really* need**, ~~maybe~~ surely:

1. Shoes, see [the list](https://example.org) and [this](javascript:alert(1))
   - one pair for rain
   - one pair for \`dancing\`
2. A map

- [x] Tickets
- [ ] Umbrella

| Day | Place | Cost |
|:----|:-----:|-----:|
| 1 | Rialto, early in the morning before all the others come | $12 |
| 2 | **Lido** | $7 |

> The water knows the way.
> Follow it.

\\[ \\int_0^\\infty e^{-x^2}\\,dx = \\frac{\\sqrt{\\pi}}{2} + \\sum_{k=0}^{n} \\binom{n}{k} x^k y^{n-k} + \\prod_{i} x_i \\]

---

\`\`\`typescript
// Long lines scroll sideways.
export const way = (from: Place, to: Place): Step[] => walk(from, to).filter((step) => step.isDry && step.isSafe);
\`\`\`

A line with <b>tags</b><br>and a break, and an error: $\\frac{1$.
`;

/** `#texts` shows everything at once; `?grow=12` writes it twelve times, a hundred pieces a second. */
export function Texts() {
  // The query has to stand before the hash, as in ?grow=12#texts, since location.search leaves out
  // all that follows the hash. A missing value gives 0 and a word gives NaN; both count as false
  // below, so the sample appears once and complete.
  const times = Number(new URLSearchParams(location.search).get('grow') ?? 0);
  const whole = sample.repeat(times || 1);
  const [end, setEnd] = useState(times ? 0 : whole.length);
  // Every step sets one timer, and the changed end runs the effect again for the next. The last
  // step may overshoot: a text of 10 characters goes 0, 4, 8, 12, and slice simply stops at 10.
  // Clearing the timer keeps a step from firing after the page has gone.
  useEffect(() => {
    if (end >= whole.length) return;
    const timer = setTimeout(() => setEnd(end + 4), 10);
    return () => clearTimeout(timer);
  }, [end, whole.length]);
  return (
    <Screen picture="characters/isabella_bg.jpg" cover={0.85}>
      <Header title="Texts" onBack={() => {}} />
      <ScrollView contentContainerStyle={{ padding: 20 }}>
        <Markdown text={whole.slice(0, end)} growing={end < whole.length} />
      </ScrollView>
    </Screen>
  );
}
