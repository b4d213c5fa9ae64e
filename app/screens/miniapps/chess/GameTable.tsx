/*
 * Arranges the opponent, the board and the move list to fit the window, and adds a round button
 * that opens the message sheet. Usually the three parts are stacked; on a wide, low window the
 * board stands beside the other two. The board size is computed here and handed down, while the
 * game object is shared by the parts, which subscribe to its stores themselves.
 */
import { useState } from 'react';
import { ScrollView, StyleSheet, useWindowDimensions, View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../../design/IconButton.tsx';
import { colour, elevation, glyphOnFill, space } from '../../../../design/theme.ts';
import { useIsNarrow } from '../../../components/layout/useIsNarrow.ts';
import { t } from '../../../i18n/translation.ts';
import type { Character } from '../../../models/characters/Character.ts';
import type { ChessGame } from '../../../services/chess/ChessGame.ts';
import { getFirstName } from '../../../services/utils/text.ts';
import { ChessBoard } from './ChessBoard.tsx';
import { MessageSheet } from './MessageSheet.tsx';
import { Notation } from './Notation.tsx';
import { Opponent } from './Opponent.tsx';

/** Height of the other elements on a low screen. */
const OTHERS = 330;
/**
 * Smallest height left for the board when the parts are stacked. If a landscape window can't offer
 * it, the layout turns.
 */
const SMALLEST = 240;
/** Height above and below the board if the other elements are beside it. */
const HEADER = 90;

/** The opponent, the board and the list of moves. */
export function GameTable({ game, opponent }: { game: ChessGame; opponent: Character }) {
  const { width, height } = useWindowDimensions();
  const isNarrow = useIsNarrow();
  const { rows, isThinking } = useStore(game.state);
  const [isWriting, setWriting] = useState(false);
  // A window of 800 by 400 leaves 400 - 330 = 70 for the board, less than 240, so it is turned.
  // The room is then 400 - 90 = 310, and the size becomes 304 unless the width limits it further.
  const isTurned = width > height && height - OTHERS < SMALLEST;
  const room = isTurned ? height - HEADER : Math.max(height - OTHERS, SMALLEST);
  // A multiple of 8, so that all squares have whole pixels.
  const size = Math.floor(Math.min(width - 2 * space.m, room, 560) / 8) * 8;
  const player = (
    <Opponent key="player" character={opponent} opponentChat={game.opponentChat} isThinking={isThinking} />
  );
  const board = <ChessBoard key="board" game={game} size={size} />;
  const notation = <Notation key="notation" rows={rows} />;
  const beside = (
    <View key="beside" style={styles.beside}>
      {player}
      {notation}
    </View>
  );
  // The keys let React keep the board, with its held square, when the layout turns on a screen
  // that isn't narrow. On a narrow one the scroll view comes or goes, and the board is mounted
  // anew.
  const parts = isTurned ? [board, beside] : [player, board, notation];
  return (
    <View style={[styles.table, isTurned && styles.turned]}>
      {isNarrow && !isTurned ? <ScrollView contentContainerStyle={styles.long}>{parts}</ScrollView> : parts}
      <View style={styles.corner}>
        <IconButton
          icon="ph:chat-circle-dots-fill"
          label={t('Send Message')}
          size={28}
          onPress={() => setWriting(true)}
          style={styles.talk}
        />
      </View>
      <MessageSheet
        opponentChat={game.opponentChat}
        name={getFirstName(opponent.charCard.data.name)}
        visible={isWriting}
        onClose={() => setWriting(false)}
      />
    </View>
  );
}

const styles = StyleSheet.create({
  table: { flex: 1, gap: space.l, paddingTop: space.l },
  turned: { flexDirection: 'row', paddingTop: space.s, paddingLeft: space.xl },
  beside: { flex: 1, gap: space.l },
  // At a zoom of 200 % the board can be scrolled to a place above the round button.
  long: { gap: space.l, paddingBottom: 100 },
  corner: { position: 'absolute', right: space.xl, bottom: 28 },
  talk: { width: 60, height: 60, backgroundColor: colour.primary, ...elevation.float, ...glyphOnFill },
});
