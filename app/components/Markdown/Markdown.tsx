import type { Token, Tokens } from 'marked';
import { memo, type ReactNode, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, shine, space, textScale } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { Code } from './Code.tsx';
import { Caret, inline } from './Inline.tsx';
import { inPieces, MarkdownReader, readPlainly } from './parse.ts';
import type { MarkdownStyles } from './styles.ts';
import { Table } from './Table.web.tsx';
import { Tex } from './Tex.web.tsx';

interface Props {
  text: string;
  /** The text is still being written. Incomplete marks are closed, and a caret is shown at the end. */
  growing?: boolean;
  /** The text was written by the user. */
  isMine?: boolean;
  /** Pass the same object in each rendering. */
  styles?: MarkdownStyles;
}

const PLAIN: MarkdownStyles = {};

export const Markdown = memo(function Markdown({ text, growing = false, isMine, styles = PLAIN }: Props) {
  const [reader] = useState(() => new MarkdownReader());
  const { blocks, references } = isMine ? readPlainly(text) : reader.read(text, growing);
  return (
    <View style={looks.column}>
      {blocks.length === 0 && growing ? (
        <Text as="chat">
          <Caret />
        </Text>
      ) : null}
      {blocks.map((token, i) => (
        <Block
          key={i}
          token={token}
          styles={styles}
          references={references}
          growing={growing && i === blocks.length - 1}
          depth={0}
        />
      ))}
    </View>
  );
});

interface BlockProps {
  token: Token;
  styles: MarkdownStyles;
  /** If this changes, links may have found their addresses. */
  references: number;
  /** The block contains the end of a growing text. */
  growing: boolean;
  /** Number of lists and quotes around it. */
  depth: number;
}

/** Maximum number of indented levels. More would leave too little space on phones. */
const MAX_INDENT = 5;

// Blocks are rendered again only if their source has changed. Replies change only at the end.
const Block = memo(
  function Block(props: BlockProps) {
    return drawBlock(props.token as Tokens.Generic, props);
  },
  (a, b) =>
    a.token.raw === b.token.raw &&
    a.token.type === b.token.type &&
    a.styles === b.styles &&
    a.references === b.references &&
    a.growing === b.growing,
);

/** The text starts with a right-to-left script, such as Hebrew or Arabic. */
const isRightToLeft = (text: string) => /^\P{L}*[\u0590-\u08ff\ufb1d-\ufefc]/u.test(text);

function drawBlock(token: Tokens.Generic, props: BlockProps): ReactNode {
  const { styles, growing, depth } = props;
  const line = (tokens: Token[] | undefined) => (
    <>
      {inline(tokens, styles)}
      {growing ? <Caret /> : null}
    </>
  );
  switch (token.type) {
    case 'heading':
      return (
        <Text as={token.depth < 3 ? 'title' : 'heading'} role="heading" aria-level={token.depth} style={styles.body}>
          {line(token.tokens)}
        </Text>
      );
    case 'code':
      return <Code text={token.text} language={token.lang} style={styles.fence} />;
    case 'blockquote':
      return (
        <View
          style={[
            looks.column,
            depth < MAX_INDENT && [looks.quote, styles.blockquote, isRightToLeft(token.text) && looks.quoteRight],
          ]}
        >
          {drawBlocks(token.tokens, props)}
        </View>
      );
    case 'list':
      return <List list={token as Tokens.List} {...props} />;
    case 'table':
      return (
        <Table
          table={token as Tokens.Table}
          cell={(cell, head) => (
            <Text style={[styles.body, looks.cell, { textAlign: cell.align ?? 'left' }, head && looks.bold]}>
              {inline(cell.tokens, styles)}
            </Text>
          )}
        />
      );
    case 'hr':
      return <View style={looks.rule} role="separator" />;
    case 'mathBlock':
      return <Tex text={token.text} display />;
    case 'plain':
      // While it grows, only the last piece is laid out again.
      return (
        <View>
          {inPieces(token.text).map((piece, i) => (
            <Text key={i} as="chat" style={styles.body}>
              {piece}
            </Text>
          ))}
        </View>
      );
    default:
      return (
        <Text as="chat" style={styles.body}>
          {line(token.tokens ?? [token as Token])}
        </Text>
      );
  }
}

function drawBlocks(tokens: Token[] = [], props: BlockProps): ReactNode {
  const shown = tokens.filter(({ type }) => type !== 'space' && type !== 'checkbox');
  return shown.map((token, i) => (
    <Block key={i} {...props} token={token} growing={props.growing && i === shown.length - 1} depth={props.depth + 1} />
  ));
}

function List({ list, ...props }: BlockProps & { list: Tokens.List }) {
  const last = list.items.length - 1;
  const style = props.depth < MAX_INDENT && [looks.item, isRightToLeft(list.raw) && looks.mirrored];
  return (
    <View role="list" style={list.loose ? looks.looseList : looks.list}>
      {list.items.map((item, i) => (
        <View key={i} role="listitem" style={style}>
          {item.task ? (
            <View role="img" aria-label={t(item.checked ? 'Done' : 'To do')} style={looks.box}>
              <Icon name={item.checked ? 'ph:check-square-fill' : 'ph:square'} size={20} color={colour.muted} />
            </View>
          ) : (
            <Text as="chat" style={looks.mark}>
              {list.ordered ? `${Number(list.start) + i}.` : '•'}
            </Text>
          )}
          <View style={looks.itemText}>
            {item.tokens.length === 0 && props.growing && i === last ? <Caret /> : null}
            {drawBlocks(item.tokens, { ...props, growing: props.growing && i === last })}
          </View>
        </View>
      ))}
    </View>
  );
}

const looks = StyleSheet.create({
  column: { gap: space.m },
  bold: { fontWeight: '700' },
  cell: { fontSize: 16 * textScale, lineHeight: 23 * textScale },
  quote: {
    paddingVertical: space.s,
    paddingHorizontal: space.m,
    borderRadius: radius.s,
    borderLeftWidth: 4,
    borderLeftColor: colour.secondaryText,
    backgroundColor: colour.secondaryBg,
  },
  quoteRight: { borderLeftWidth: 0, borderRightWidth: 4, borderRightColor: colour.secondaryText },
  mirrored: { flexDirection: 'row-reverse' },
  list: { gap: 6 },
  looseList: { gap: space.m },
  item: { flexDirection: 'row', gap: space.s },
  itemText: { flex: 1, gap: 6 },
  mark: { minWidth: 12, color: colour.muted },
  box: { paddingTop: 3 },
  rule: { height: 1, marginVertical: space.xs, backgroundColor: shine(0.2) },
});
