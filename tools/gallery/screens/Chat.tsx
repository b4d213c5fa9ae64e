/*
 * Shows a chat in the middle of a reply. The room is marked busy, the last bubble is still
 * growing, and a looping typewriter line follows it as the newest entry.
 */
import { TypeWriter } from '../../../app/components/TypeWriter.tsx';
import { type } from '../../../app/components/theme.ts';
import { Bubble } from './Bubble.tsx';
import { Room } from './Room.tsx';

/**
 * The numbers agree: ln 2 / ln 1.04 is about 0.6931 / 0.0392, which prints as 17.7.
 */
const doubling = `*He looks up from a stack of essays.* Gladly. With a yearly interest rate $r$, savings double after

$$t = \\frac{\\ln 2}{\\ln(1 + r)}$$

years. Try it yourself:

\`\`\`python
from math import log
years = log(2) / log(1.04)
print(years)  # 17.7
\`\`\``;

const james = { name: 'James Thorne', picture: 'characters/james.webp' };

/**
 * The growing text breaks off before its last number; 72 / 6 gives the twelve years it names. The
 * typewriter's left margin of 30 repeats the one in Bubble, so both texts start on the same edge.
 */
export const Chat = () => (
  <Room name={james.name} picture="characters/james_bg.jpg" busy>
    <Bubble name="Me" text="How long until my savings double?" />
    <Bubble {...james} text={doubling} />
    <Bubble name="Me" text="And at 6 percent?" />
    <Bubble
      {...james}
      growing
      text="A little under **twelve years**. There is a neat shortcut for your head: divide 72 by"
    />
    <TypeWriter
      loop
      speed={80}
      delay={500}
      textArray={['James Thorne is thinking...']}
      textStyle={type.small}
      cursorStyle={{ width: 8, height: 8, marginTop: 5, marginLeft: 4 }}
      containerStyle={{ marginLeft: 30 }}
    />
  </Room>
);
