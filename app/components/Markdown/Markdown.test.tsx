import { cleanup, fireEvent, render, screen } from '@testing-library/react';
import type { Tokens } from 'marked';
import { afterEach, expect, test, vi } from 'vitest';
import { connectPhone } from '../../../phone/ports/phone.ts';
import { Markdown } from './Markdown.tsx';
import { MarkdownReader, readPlainly } from './parse.ts';

afterEach(cleanup);

const reply = `## A **plan**

"Three days" *she said* -- and $x^2 + 1$ of \`them\`:

1. First see [the list](https://example.org/a)
   - nested **bold**
2. Second

$$
\\frac{1}{2}

= y
$$

| Day | Place |
|-----|-------|
| 1 | **Lido** |

\`\`\`js
const a = "**";

const b = 2;
\`\`\`

The end costs $5.`;

test('an incomplete reply shows no open marks, and its blocks never change their type', () => {
  const reader = new MarkdownReader();
  let kinds: string[] = [];
  for (let end = 1; end <= reply.length; end++) {
    const { blocks } = reader.read(reply.slice(0, end), true);
    const now = blocks.map((block) => block.type);
    const cut = JSON.stringify(reply.slice(Math.max(0, end - 20), end));
    expect(now.slice(0, kinds.length), cut).toEqual(kinds);
    kinds = now;
    const plain = texts(blocks.filter((block) => block.type !== 'code'));
    expect(plain, cut).not.toMatch(/\*\*|\$\$|`|\]\(|^\||---|\\frac|x\^/);
  }
  const whole = new MarkdownReader().read(reply, false).blocks;
  expect(reader.read(reply, true).blocks.map((block) => block.raw)).toEqual(whole.map((block) => block.raw));
});

/** All plain text below these tokens. */
function texts(tokens: readonly object[]): string {
  return tokens
    .map((token) => {
      const { type, text, tokens, items, header, rows } = token as Record<string, never>;
      if (items) return texts(items);
      if (rows) return texts([header, ...(rows as object[])].flat() as object[]);
      if (tokens) return texts(tokens);
      return type === 'text' ? text : '';
    })
    .join('\n');
}

test.each([
  ['2*3*4 = 24', '2*3*4 = 24'],
  [`${'> '.repeat(850)}x`, '> > x'],
  ['1. '.repeat(400), '1. 1.'],
  [`${'- '.repeat(900)}x`, '- - x'],
  ['*a_'.repeat(20_000), '*a_*a_'],
  ['~~a '.repeat(20_000), '~~a ~~a'],
])(
  'text %# stays readable, whole and while it grows',
  (text, end) => {
    for (const growing of [true, false]) {
      const { container, unmount } = render(<Markdown text={text} growing={growing} />);
      expect(container.textContent).toContain(end);
      unmount();
    }
  },
  10_000,
);

test('finished blocks are not rendered again while a reply grows', () => {
  const { rerender } = render(<Markdown text="First block.\n\nSec" growing />);
  rerender(<Markdown text={'First block.\n\nSec'} growing />);
  const first = screen.getByText('First block.');
  rerender(<Markdown text={'First block.\n\nSecond **bl'} growing />);
  expect(screen.getByText('First block.')).toBe(first);
  expect(screen.getByText('bl').textContent).toBe('bl');
  expect(screen.getByTestId('caret')).toBeTruthy();
  rerender(<Markdown text={'First block.\n\nSecond **block**'} />);
  expect(screen.queryByTestId('caret')).toBeNull();
});

test('links are opened by the device, and only with allowed schemes', async () => {
  const open = vi.fn(async () => {});
  const show = vi.fn(async () => 1);
  connectPhone({ links: { open }, alerts: { show } as never });
  render(
    <Markdown
      text={
        '[good](https://example.org) [bad](javascript:alert(1)) [data](data:text/html,x) [file](file:///etc/passwd) ![seen](https://spy.example/p.png) [home](http://localhost:4747/?shared-text=x)'
      }
    />,
  );
  expect(screen.getAllByRole('link').map((link) => link.textContent)).toEqual(['good', 'seen', 'home']);
  fireEvent.click(screen.getByText('good'));
  await vi.waitFor(() => expect(open).toHaveBeenCalledWith('https://example.org'));
  // Nothing that a middle click would open without the phone.
  expect(screen.getByText('home').closest('[href]')).toBeNull();
  expect(screen.getByText('good').closest('[href]')).not.toBeNull();
});

test.each([
  ['[https://bank.test/login](https://spy.test/?said=x)', 'https://spy.test/?said=x'],
  ['[**www.bank.test**](https://bank.test@spy.test/)', 'https://bank.test@spy.test/'],
  ['[See https://bank.test.](https://www.bank.test/login)', 'See https://bank.test.'],
  ['www.bank.test/a', 'www.bank.test/a'],
  ['[Node.js](https://nodejs.org)', 'Node.js'],
])('the link %s shows %s: a site is never named for another one', (text, shown) => {
  render(<Markdown text={text} />);
  expect(screen.getByRole('link').textContent).toBe(shown);
});

test.each([
  ['[read more](https://spy.test/?said=my%20secret)', true],
  ['![read more](https://spy.test/?said=my%20secret)', true],
  ['https://spy.test/a?b=1&c=2', false],
  ['www.spy.test', false],
  ['![](https://spy.test/p.png)', false],
  ['[spy.test/a](https://spy.test/a/)', false],
  ['me@spy.test', false],
])('whether %s asks before it leaves the app: %s', async (text, asks) => {
  const open = vi.fn(async () => {});
  const show = vi.fn(async () => 0);
  connectPhone({ links: { open }, alerts: { show } as never });
  render(<Markdown text={text} />);
  fireEvent.click(screen.getByRole('link'));
  await vi.waitFor(() => expect(asks ? show : open).toHaveBeenCalledOnce());
  expect(asks ? open : show).not.toHaveBeenCalled();
  if (asks)
    expect(show).toHaveBeenCalledWith(
      'Open Page',
      expect.stringMatching(/^spy.test\n\nhttps:\/\/spy.test\/\?said=my secret$/),
      expect.anything(),
    );
});

test('the middle button asks too, where the browser itself would open the page', async () => {
  const show = vi.fn(async () => 0);
  connectPhone({ alerts: { show } as never });
  render(<Markdown text="[more](https://spy.test/?said=secret) https://seen.test" />);
  const isLeftToBrowser = (name: string, button: number) =>
    fireEvent(screen.getByText(name), new MouseEvent('auxclick', { bubbles: true, cancelable: true, button }));
  expect([isLeftToBrowser('https://seen.test', 1), isLeftToBrowser('more', 2)]).toEqual([true, true]);
  expect(show).not.toHaveBeenCalled();
  expect(isLeftToBrowser('more', 1)).toBe(false);
  await vi.waitFor(() => expect(show).toHaveBeenCalledOnce());
});

test.each([
  ['| `a || b` | or |', ['a || b', 'or']],
  ['| $|x|$ | size |', ['$|x|$', 'size']],
  ['| `a \\| b` | or |', ['a | b', 'or']],
  ['| ` | ` |', ['`', '`']],
  ['| `a|b` |', ['`a', 'b`']],
])('the cells of %s', (row, cells) => {
  const [table] = new MarkdownReader().read(`| Code | Means |\n|---|---|\n${row}\n\nEnd`, false).blocks;
  expect((table as Tokens.Table).rows[0]?.map(({ text }) => text.replace(/^`(.+)`$/, '$1'))).toEqual(cells);
});

test('a pasted log of a megabyte is shown whole, and at once', () => {
  const log = Array.from({ length: 10_000 }, (_, i) => `07:00:11.${i} [INFO] app.server[${i}]: **${i}** took <b> 5 ms`);
  const start = performance.now();
  const { blocks } = readPlainly(`${log.join('\n')}\n\n  last`);
  // It took 20 seconds.
  expect(performance.now() - start).toBeLessThan(5000);
  expect(blocks.map(({ raw }) => raw).join('')).toBe(`${log.join('\n')}\n\n  last`);
});

const fill = (unit: string) => unit.repeat(1_000_000 / unit.length);

test.each([
  ['links', fill('[a](https://a.test) ')],
  ['tags', fill('<tool_call> ')],
  ['formulas', fill('$x^2$ ')],
  ['lines', fill('a *b*\n')],
  ['paragraphs', fill('a *b*\n\n')],
  ['items', fill('- a\n')],
  ['cells', `| a | b |\n|---|---|\n${fill('| 1 | 2 |\n')}`],
  ['code blocks', fill('```js\na\n```\n\n')],
  ['one code block', `\`\`\`js\n${fill('let a;\n')}`],
  ['a fence', fill('`')],
  ['one word', fill('a')],
])('a megabyte of %s is shown whole, and at once, also while it grows', (_name, text) => {
  for (const growing of [false, true]) {
    const reader = new MarkdownReader();
    const start = performance.now();
    reader.read(text.slice(0, -20), growing);
    const { blocks } = reader.read(text, growing);
    // Several of them took minutes.
    expect(performance.now() - start).toBeLessThan(5000);
    expect(blocks.length).toBeLessThan(20_001);
    // The parser leaves out empty lines.
    expect(blocks.at(-1)?.raw.trimEnd().endsWith(text.trimEnd().slice(-5).trimStart())).toBe(true);
  }
});

test('what is too much for the page follows as it was written', () => {
  const { container } = render(<Markdown text={`**First**\n\n${fill('*a* ')}`} />);
  expect(container.textContent).toMatch(/^First\*a\* .*\*a\* $/);
});

test.each([
  ['One', '$$x$$', 'two'],
  ['One', '$$ is the pid'],
  ['One', '\\[a-z] matches', '$$$'],
  ['One', '```\ncode\n```', 'Two', '$$ is the pid'],
])("all of the user's own words are shown, also before a line that begins like a formula: %s %s", (...lines) => {
  const words = (tokens: Tokens.Generic[]): string =>
    tokens.map((token) => (token.tokens ? words(token.tokens) : token.text)).join('');
  const bare = (text: string) => text.replace(/[^\w-]/g, '');
  expect(bare(words(readPlainly(lines.join('\n')).blocks))).toBe(bare(lines.join('')));
});

test('in a long chapter without empty lines no marks appear at the end while it grows', () => {
  const text = '*Never*, she said, and went on.\n'.repeat(300);
  const reader = new MarkdownReader();
  for (let end = 6000; end < 6100; end++)
    expect(JSON.stringify(reader.read(text.slice(0, end), true).blocks.at(-1)).slice(-60)).not.toMatch(
      /"text":"[^"]*\*"/,
    );
});

test('HTML is shown as text, and loads nothing', () => {
  const { container } = render(
    <Markdown
      text={'<img src=x onerror=alert(1)> <b>bold</b><br>new\n\n<script>alert(1)</script>\n\n$\\href{javascript:a}{x}$'}
    />,
  );
  expect(container.querySelector('img, script, b, a[href]')).toBeNull();
  expect(container.textContent).toContain('<script>alert(1)</script>');
  expect(container.textContent).toContain('<b>bold</b>\nnew');
});

test('code is copied unchanged', () => {
  const setText = vi.fn(async () => {});
  connectPhone({ clipboard: { setText } });
  render(<Markdown text={'```python\nprint("a -- b")\n\n# c\n```'} />);
  fireEvent.click(screen.getByRole('button', { name: 'Copy code' }));
  expect(setText).toHaveBeenCalledWith('print("a -- b")\n\n# c');
});

const CODE =
  '# TODO: __init__ & <b>\n\n\tdef f(*args, **more):\n\t\treturn a*b + c*d -- "x" (c) \\*\n\n1. one\n  - two &amp; > three';

test("the user's own words keep their lines, indentation and signs", () => {
  const own = render(<Markdown isMine text={`${CODE}\n\n\`\`\`\nx  != y\n\`\`\``} />).container;
  expect(own.textContent).toBe(`${CODE}textx  != y`);
  cleanup();
  render(<Markdown isMine text="*very* **well**, `a_b` and [this](https://example.org) is $x^2$" />);
  expect(screen.getByText('very').textContent).toBe('very');
  expect(screen.getByText('well')).toBeTruthy();
  expect(screen.getByText('a_b')).toBeTruthy();
  expect(screen.getByRole('link').textContent).toBe('this');
  expect(document.querySelector('.katex')).toBeTruthy();
});

test.each([
  ['(a) Paris (b) London (c) Rome', '(a) Paris (b) London (c) Rome'],
  ['Use git commit --amend -- now', 'Use git commit --amend – now'],
  ['cp "$SRC/$NAME" "$DST/$NAME"', 'cp “$SRC/$NAME” “$DST/$NAME”'],
])('signs in "%s" are kept', (text, shown) => {
  expect(render(<Markdown text={text} />).container.textContent).toBe(shown);
});
