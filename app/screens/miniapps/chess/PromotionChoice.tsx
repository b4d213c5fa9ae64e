/*
 * Offers the four promotion pieces in a dialog and reports the chosen one. It changes nothing
 * itself: the parent closes it and plays the move, or drops the move when the dialog is closed.
 */
import type { PieceSymbol } from 'chess.js';
import { StyleSheet, View } from 'react-native';
import { Dialog } from '../../../../design/Dialog.tsx';
import { IconButton } from '../../../../design/IconButton.tsx';
import { boardColours, colour } from '../../../../design/theme.ts';
import { t } from '../../../i18n/translation.ts';

/**
 * `piece` is the chess.js letter that goes to `onChoose` unchanged. A pawn and a king are missing
 * because the rules of chess don't allow them. The labels are translated when they are rendered.
 */
const CHOICES = [
  { piece: 'q', icon: 'mdi:chess-queen', label: 'Queen' },
  { piece: 'r', icon: 'mdi:chess-rook', label: 'Rook' },
  { piece: 'b', icon: 'mdi:chess-bishop', label: 'Bishop' },
  { piece: 'n', icon: 'mdi:chess-knight', label: 'Knight' },
] as const;

interface Props {
  onChoose: (piece: PieceSymbol) => void;
  onClose: () => void;
}

/** Selects the new piece for a pawn on the last rank. */
export function PromotionChoice({ onChoose, onClose }: Props) {
  return (
    <Dialog title={t('Promote to')} icon="mdi:chess-pawn" onClose={onClose}>
      <View style={styles.row}>
        {CHOICES.map(({ piece, icon, label }) => (
          <IconButton
            key={piece}
            icon={icon}
            label={t(label)}
            size={40}
            color={boardColours.w}
            onPress={() => onChoose(piece)}
            style={styles.choice}
          />
        ))}
      </View>
    </Dialog>
  );
}

const styles = StyleSheet.create({
  row: { flexDirection: 'row', justifyContent: 'space-evenly' },
  choice: { width: 60, height: 60, backgroundColor: colour.raised },
});
