import { memo } from 'react';
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour, radius, space, textScale } from '../../../design/theme.ts';
import { ListRow } from '../../components/layout/ListRow.tsx';
import { useIsNarrow } from '../../components/layout/useIsNarrow.ts';
import { plainText } from '../../components/Markdown/plainText.ts';
import { Portrait } from '../../components/pictures/Portrait.tsx';
import type { Character } from '../../models/characters/Character.ts';
import type { DrawerEntry } from '../../services/history/DrawerEntry.ts';
import { getParticipantImgs } from '../../services/roleplay/participants.ts';
import { getHumanReadableDate } from '../../services/utils/dates.ts';
import { truncate } from '../../services/utils/text.ts';

interface Props {
  entry: DrawerEntry;
  /** Possible participants of a scene; empty for other entries. */
  characters: Character[];
  onOpen: (entry: DrawerEntry) => void;
  onDetails: (entry: DrawerEntry) => void;
  onDelete: (entry: DrawerEntry) => void;
}

/** More than the row shows, because Markdown marks are removed. */
const READ_LENGTH = 300;
const SIZE = 54;
const GAP = 11;
/** With large text the date has its own line, and long names have two. */
const TEXT_HEIGHT = (textScale > 1.6 ? 76 : textScale > 1.3 ? 60 : 43) * textScale;
export const ROW_HEIGHT = Math.ceil(Math.max(SIZE, TEXT_HEIGHT)) + 2 * GAP;

export const HistoryRow = memo(function HistoryRow({ entry, characters, onOpen, onDetails, onDelete }: Props) {
  const { displayName, image, lastMsg, date, unreadMsgId } = entry;
  const isNarrow = useIsNarrow();
  const quiet = { size: 20, color: colour.muted, style: isNarrow ? styles.lowAction : styles.action };
  return (
    <View role="group" aria-label={displayName} style={styles.row}>
      <View style={styles.main}>
        <ListRow
          picture={
            <View aria-hidden>
              {entry.roleplay ? (
                <SceneFace image={image} players={getParticipantImgs(entry.roleplay, characters)} />
              ) : (
                <Portrait source={image} name={displayName} size={SIZE} />
              )}
            </View>
          }
          title={truncate(displayName, 15)}
          aside={isNarrow ? undefined : getHumanReadableDate(date)}
          text={truncate(plainText((lastMsg ?? '').slice(0, READ_LENGTH)), 35)}
          isUnread={unreadMsgId !== null}
          onPress={() => onOpen(entry)}
        />
      </View>
      <View style={!isNarrow && styles.actions}>
        <IconButton {...quiet} icon="ph:info" label="Details" onPress={() => onDetails(entry)} />
        <IconButton {...quiet} icon="ph:trash" label="Delete" onPress={() => onDelete(entry)} />
      </View>
    </View>
  );
});

/** The pictures of the scene and its participants. A scene without a picture shows the first participant. */
function SceneFace({ image, players }: { image: string | null; players: string[] }) {
  const [first = 'default_roleplay_img.jpg', ...others] = players;
  return (
    <View>
      <Portrait source={image ?? first} name="" size={SIZE} square />
      <View style={styles.cast}>
        {(image ? players : others).slice(0, MAX_PLAYERS).map((player, index) => (
          <View key={index} style={styles.player}>
            <Portrait source={player} name="" size={18} />
          </View>
        ))}
      </View>
    </View>
  );
}

/** The space under the picture is limited. */
const MAX_PLAYERS = 3;

const styles = StyleSheet.create({
  // The buttons stay beside the text, because all rows have the same height.
  row: { flexDirection: 'row', alignItems: 'center', height: ROW_HEIGHT, paddingLeft: space.l, paddingRight: 6 },
  main: { flex: 1 },
  actions: { flexDirection: 'row' },
  action: { width: 36 },
  // Two of them are as high as the row.
  lowAction: { width: 36, height: 38 },
  cast: { position: 'absolute', bottom: -7, left: 0, right: 0, flexDirection: 'row', justifyContent: 'center' },
  player: { marginHorizontal: -2, padding: 2, borderRadius: radius.full, backgroundColor: colour.black },
});
