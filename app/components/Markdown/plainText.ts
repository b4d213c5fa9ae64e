import type { Token, Tokens } from 'marked';
import { MarkdownReader, type MathToken } from './parse.ts';

/** The visible text of Markdown in one line. `readFormula` converts TeX into text. */
export function plainText(text: string, readFormula = (tex: string) => tex): string {
  const { blocks } = new MarkdownReader().read(text, false);
  const words = (token: Token) => wordsOf(token, readFormula);
  return blocks.map(words).join(' ').replace(/\s+/g, ' ').trim();
}

function wordsOf(token: Token, readFormula: (tex: string) => string): string {
  const words = (inside: Token) => wordsOf(inside, readFormula);
  if (token.type === 'list') return (token as Tokens.List).items.map(words).join(' ');
  if (token.type === 'table') {
    const { header, rows } = token as Tokens.Table;
    return [header, ...rows].map((row) => row.map(({ tokens }) => tokens.map(words).join('')).join(', ')).join('; ');
  }
  if (token.type === 'math' || token.type === 'mathBlock') return readFormula((token as unknown as MathToken).text);
  if ('tokens' in token && token.tokens?.length) {
    // Separates the blocks in lists and quotes.
    const between = token.type === 'list_item' || token.type === 'blockquote' ? ' ' : '';
    return token.tokens.map(words).join(between);
  }
  return 'text' in token ? token.text : ' ';
}
