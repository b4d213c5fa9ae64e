import type { Token, Tokens } from 'marked';
import { Fragment, type ReactNode } from 'react';
import { StyleSheet, Text, View } from 'react-native';
import { colour, type } from '../../../design/theme.ts';
import { OWN_HOSTS } from '../../../phone/ports/links.ts';
import { openAddress } from '../../services/links/openAddress.ts';
import { isConfirmed } from '../../services/utils/alerts.ts';
import { beginningAndEnd, tryDecodeURIComponent } from '../../services/utils/text.ts';
import type { MathToken } from './parse.ts';
import type { MarkdownStyles } from './styles.ts';
import { Tex } from './Tex.web.tsx';

/** Links come from models and other people, so only these types are allowed. */
const isLink = (address: string) => /^(https?:\/\/|mailto:|sms:)/i.test(address);

/** One of these addresses could control the app, so the browser gets no link to them. */
const isOnThisMachine = (address: string) => URL.canParse(address) && OWN_HOSTS.includes(new URL(address).hostname);

/** How many characters the question shows. */
const SHOWN_OF_ADDRESS = 200;

const NAMED_PAGE = /(?:https?:\/\/|\bwww\.)[\p{L}\p{N}.-]*[\p{L}\p{N}]/iu;
const hostOf = (address: string) => URL.canParse(address) && new URL(address).hostname.replace(/^www\./, '');

/** Whether a link's text names another site than the one it opens. */
function deceives(text: string, address: string): boolean {
  const [named] = NAMED_PAGE.exec(text) ?? [];
  return named !== undefined && hostOf(named.replace(/^www/i, 'https://www')) !== hostOf(address);
}

const bare = (address: string) => address.replace(/^https?:\/\//i, '').replace(/\/$/, '');

/** Whether a link's text hides its address, which a model may have filled with words of the chat. */
function hides(text: string, address: string): boolean {
  // Programs for mails and messages show what they are given.
  if (!/^http/i.test(address) || !hostOf(address)) return false;
  return bare(text) !== bare(address) && !deceives(text, address);
}

async function follow(address: string, text: string): Promise<void> {
  const place = `${hostOf(address)}\n\n${beginningAndEnd(tryDecodeURIComponent(address), SHOWN_OF_ADDRESS)}`;
  if (!hides(text, address) || (await isConfirmed('Open Page', place, { text: 'Open' }))) {
    await openAddress(address, 'Could not open link');
  }
}

/** Renders inline elements. */
export function inline(tokens: Token[] = [], overrides: MarkdownStyles): ReactNode {
  return tokens.map((token, i) => <Fragment key={i}>{piece(token as Tokens.Generic, overrides)}</Fragment>);
}

function piece(token: Tokens.Generic, overrides: MarkdownStyles): ReactNode {
  const inner = () => (token.tokens ? inline(token.tokens, overrides) : token.text);
  switch (token.type) {
    case 'strong':
      return <Text style={[styles.strong, overrides.strong]}>{inner()}</Text>;
    case 'em':
      return <Text style={[styles.em, overrides.em]}>{inner()}</Text>;
    case 'del':
      return <Text style={styles.del}>{inner()}</Text>;
    case 'codespan':
      return <Text style={[styles.code, overrides.code_inline]}>{token.text}</Text>;
    case 'link':
      return link(token.href, inner(), token.text);
    // Pictures are not loaded, because their server would learn who reads the text.
    case 'image':
      return link(token.href, token.text || token.href, token.text || token.href);
    case 'math':
      return <Tex text={(token as unknown as MathToken).text} display={(token as unknown as MathToken).display} />;
    case 'br':
      return '\n';
    default:
      return inner() ?? token.raw;
  }
}

function link(address: string, shown: ReactNode, text: string): ReactNode {
  if (!isLink(address)) return shown;
  const open = (event: { preventDefault(): void }) => {
    event.preventDefault();
    void follow(address, text);
  };
  // With the middle button, the browser itself would open it, without a question.
  const openAside = (event: MouseEvent) => event.button === 1 && hides(text, address) && open(event);
  const aside = { onAuxClick: openAside } as object;
  // With `href`, the browser supports keyboard, middle click and "copy address".
  const anchor = { href: address, hrefAttrs: { target: 'blank', rel: 'noopener noreferrer' } };
  return (
    <Text role="link" {...(!isOnThisMachine(address) && anchor)} {...aside} style={styles.link} onPress={open}>
      {deceives(text, address) ? address : shown}
    </Text>
  );
}

/** Shown at the end of a reply that is still being written. */
export const Caret = () => <View style={styles.caret} testID="caret" />;

const styles = StyleSheet.create({
  strong: { fontWeight: '800' },
  em: { fontStyle: 'italic', color: colour.muted },
  del: { textDecorationLine: 'line-through' },
  code: {
    ...type.code,
    lineHeight: undefined,
    paddingHorizontal: 5,
    paddingVertical: 2,
    borderRadius: 5,
    backgroundColor: colour.paper,
  },
  link: { color: colour.link, textDecorationLine: 'underline' },
  caret: {
    width: 10,
    height: 10,
    marginLeft: 6,
    borderRadius: 5,
    backgroundColor: colour.text,
    boxShadow: `0 0 10px 2px ${colour.primary}`,
  },
});
