/*
 * Shows the work in progress under the chat: the steps of the agent and its tools, and below them
 * either the picture being painted or the thinking sign. `TurnStatus` decides between those two,
 * and its parts subscribe by themselves to the pieces of the session's state that they show.
 * Nothing is stored here; the one action is to stop the painting, which goes to the session.
 */
import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, radius, shine, space, type } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import { truncate } from '../../services/utils/text.ts';
import { Thinking } from '../message/Thinking.tsx';
import { AppImage } from '../pictures/AppImage.tsx';
import { Spinner } from '../pictures/Spinner.tsx';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

/** Two lines. */
const TOOL_STATUS_LENGTH = 100;

/** Below the newest message: what the model and the agents are doing. */
export function TurnStatus({ view }: { view: ChatView }) {
  // True or false instead of the phase itself, so a change between two phases of the model's turn
  // doesn't render this again.
  const busy = useChat(view, ({ phase }) => isModelsTurn(phase));
  // A picture takes precedence: while one is in progress, the thinking sign is left out even if
  // the model is busy.
  const image = useChat(view, (state) => state.inProgressImage);
  return (
    <View style={styles.status}>
      <AgentsAtWork view={view} />
      {image ? <PictureAtWork view={view} image={image} /> : busy ? <Thinking store={view.session.store} /> : null}
    </View>
  );
}

/** The latest status of each tool, then the latest status of the agent. */
function AgentsAtWork({ view }: { view: ChatView }) {
  // This one value decides about the whole block: when it is null, tool statuses that are still in
  // the state aren't shown either.
  const status = useChat(view, (state) => state.agentStatus);
  // Keyed by id, with a list of statuses for each tool. Only the last one is shown, cut by
  // `truncate`; a tool with an empty list shows its name over an empty line.
  const tools = useChat(view, (state) => state.toolStatuses);
  if (status === null) return null;
  return (
    <View role="status" style={styles.steps}>
      {Object.entries(tools).map(([id, { name, icon, statuses }]) => (
        <View key={id} style={styles.step}>
          <View style={styles.thread} />
          <AppImage source={icon} style={styles.icon} />
          <View style={styles.words}>
            <Text as="strong" numberOfLines={1}>
              {name}
            </Text>
            <Text as="small" numberOfLines={2}>
              {truncate(statuses.at(-1) ?? '', TOOL_STATUS_LENGTH)}
            </Text>
          </View>
        </View>
      ))}
      <View style={styles.now}>
        <View style={styles.dot} />
        <Text as="small" style={styles.words}>
          {t(status)}
        </Text>
      </View>
    </View>
  );
}

/**
 * The picture may be painted during a reply or on its own, and the stop button in its frame
 * appears only in the second case.
 */
function PictureAtWork({ view, image }: { view: ChatView; image: string }) {
  const status = useChat(view, (state) => state.imageStatus);
  // During a reply the composer has a stop button.
  const isStoppable = useChat(view, ({ phase }) => !isModelsTurn(phase));
  return (
    <View style={styles.picture}>
      <View style={styles.frame}>
        <AppImage source={image} style={StyleSheet.absoluteFill} />
        <Spinner />
        {isStoppable ? (
          <IconButton
            icon="ph:x"
            label="Stop"
            size={16}
            hasBackground
            onPress={() => view.session.stopPainting()}
            style={styles.stop}
          />
        ) : null}
      </View>
      <Text as="note" style={[onPicture, styles.words]}>
        {t('Status:')} {t(status)}
      </Text>
    </View>
  );
}

/**
 * The thread, the icons and the dot share one vertical axis, 12 from the left edge of the content:
 * the icon is 24 wide, the thread starts at 11 and is 2 wide, and the dot starts at 8 and is 8
 * wide. Whoever changes one of these sizes has to move the others.
 */
const styles = StyleSheet.create({
  // The height stays when the text disappears, so that the finished reply doesn't move.
  status: { gap: space.s, marginLeft: 30, minHeight: type.small.lineHeight },
  steps: { gap: space.m, padding: 14, borderRadius: radius.l, backgroundColor: colour.glass },
  step: { flexDirection: 'row', alignItems: 'center', gap: space.m },
  // Connects one tool with the next.
  thread: {
    position: 'absolute',
    left: 11,
    top: 34,
    height: 16,
    width: 2,
    borderRadius: 1,
    backgroundColor: shine(0.22),
  },
  now: { flexDirection: 'row', alignItems: 'center', gap: 20, paddingLeft: 8 },
  dot: { width: 8, height: 8, borderRadius: 4, backgroundColor: colour.primary },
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
  stop: { position: 'absolute', top: 4, right: 4 },
});
