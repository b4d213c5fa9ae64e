import { StyleSheet, View } from 'react-native';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { Text } from '../../components/text/Text.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { TypeWriter } from '../../components/text/TypeWriter.tsx';
import { colour, onPicture, radius, space, type } from '../../components/theme/theme.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import { truncate } from '../../services/utils/text.ts';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

const TOOL_STATUS_LENGTH = 40;
const STATUS_LENGTH = 30;

/** Under the newest message: what the model and its helpers are doing. */
export function TurnStatus({ view }: { view: ChatView }) {
  const busy = useChat(view, ({ phase }) => isModelsTurn(phase));
  const image = useChat(view, (state) => state.inProgressImage);
  return (
    <View style={styles.status}>
      <AgentsAtWork view={view} />
      {image ? <PictureAtWork view={view} image={image} /> : busy ? <Thinking view={view} /> : null}
    </View>
  );
}

function AgentsAtWork({ view }: { view: ChatView }) {
  const status = useChat(view, (state) => state.agentStatus);
  const tools = useChat(view, (state) => state.toolStatuses);
  if (status === null) return null;
  return (
    <>
      {Object.values(tools).map(({ name, icon, statuses }) => (
        <View key={name} style={styles.tool}>
          <AppImage source={icon} style={styles.icon} />
          <Text as="strong">{name}</Text>
          <Text as="note" numberOfLines={1} style={styles.words}>
            {truncate(statuses.at(-1) ?? '', TOOL_STATUS_LENGTH)}
          </Text>
        </View>
      ))}
      <LocalisedText as="small" style={onPicture}>
        {truncate(status, STATUS_LENGTH)}
      </LocalisedText>
    </>
  );
}

function PictureAtWork({ view, image }: { view: ChatView; image: string }) {
  const { t } = useTranslation();
  const status = useChat(view, (state) => state.imageStatus);
  return (
    <View style={styles.picture}>
      <View style={styles.frame}>
        <AppImage source={image} style={StyleSheet.absoluteFill} />
        <Spinner />
      </View>
      <Text as="note" style={[onPicture, styles.words]}>
        {t('Status:')} {t(status)}
      </Text>
    </View>
  );
}

function Thinking({ view }: { view: ChatView }) {
  const { t } = useTranslation();
  const name = useChat(view, (state) => state.chatName);
  const progress = useChat(view, (state) => state.loadProgress);
  const words = `${name} ${t('is thinking...')}`;
  return (
    <View style={styles.thinking}>
      <View>
        <Text as="small" aria-hidden numberOfLines={1} style={styles.room}>
          {words}
        </Text>
        <TypeWriter
          loop
          speed={80}
          delay={500}
          textArray={[words]}
          containerStyle={styles.typing}
          textStyle={styles.typed}
          cursorStyle={styles.cursor}
        />
      </View>
      {progress > 0 && progress < 1 ? <Text as="small">({(progress * 100).toFixed(2)}%)</Text> : null}
    </View>
  );
}

const styles = StyleSheet.create({
  // The room stays when the words go, so that a finished reply stands still.
  status: { gap: space.s, marginLeft: 30, minHeight: type.small.lineHeight },
  tool: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.s,
    minHeight: 44,
    paddingHorizontal: space.m,
    borderRadius: radius.m,
    backgroundColor: colour.glass,
  },
  icon: { width: 24, height: 24, borderRadius: 6, backgroundColor: 'transparent' },
  words: { flex: 1 },
  picture: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  frame: {
    width: '50%',
    height: 150,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.l,
    overflow: 'hidden',
  },
  thinking: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  // What is typed has its whole room from the start: the figure beside it stands still.
  room: { opacity: 0, paddingRight: 6 },
  typing: { ...StyleSheet.absoluteFill, flexWrap: 'nowrap' },
  typed: { ...type.small, ...onPicture },
  cursor: { width: 2, height: 12, marginTop: 2, marginLeft: 2, borderRadius: 1, backgroundColor: colour.muted },
});
