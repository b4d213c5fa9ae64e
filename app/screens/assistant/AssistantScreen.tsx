/*
 * Shows a chat in a transparent modal over the current screen. When it mounts, an effect asks for
 * the default chat, and until that promise resolves the modal holds only the dimmed ground. The
 * parameters then go to Assistant, which can hand back new ones together with a snapshot to start
 * over.
 */
import { useEffect, useState } from 'react';
import { Modal, Pressable, StyleSheet } from 'react-native';
import { shade } from '../../../design/theme.ts';
import type { Target } from '../../components/navigation/routes.ts';
import { t } from '../../i18n/translation.ts';
import type { ChatScreenParams } from '../../services/chat/ChatScreenParams.ts';
import type { ChatSnapshot } from '../../services/chat/session/chatSnapshot.ts';
import { openDefaultChat } from '../../services/startup/startupChats.ts';
import { tellError } from '../../services/utils/alerts.ts';
import { Assistant } from './Assistant.tsx';

interface Props {
  /** Text for the message field. */
  initialMessage?: string;
  onClose: () => void;
  /** Closes the assistant and opens a screen of the main interface. */
  onOpenScreen: (target: Target) => void;
}

/** A new chat with the default character, over the current screen. A press outside closes it. */
export default function AssistantScreen({ initialMessage, onClose, onOpenScreen }: Props) {
  const [chat, setChat] = useState<{ params: ChatScreenParams; snapshot?: ChatSnapshot; count: number }>();
  // Runs again when either dependency changes, so a parent that passes a new onClose on each
  // render would open the chat again and replace the current one.
  useEffect(() => {
    openDefaultChat().then(
      (params) => setChat({ params: { ...params, defaultInput: initialMessage ?? null }, count: 0 }),
      (error) => {
        tellError(error);
        onClose();
      },
    );
  }, [initialMessage, onClose]);
  // Each reload raises count, as from 0 to 1, and the new key makes React mount a fresh Assistant
  // instead of updating the old one, which would keep its state.
  return (
    <Modal transparent visible onRequestClose={onClose} aria-label={t('Assistant')} testID="AssistantModule">
      <Pressable style={styles.ground} onPress={onClose} tabIndex={-1} aria-hidden />
      {chat ? (
        <Assistant
          key={chat.count}
          params={chat.params}
          snapshot={chat.snapshot}
          onOpenScreen={onOpenScreen}
          onReload={(params, snapshot) => setChat({ params, snapshot, count: chat.count + 1 })}
        />
      ) : null}
    </Modal>
  );
}

const styles = StyleSheet.create({
  ground: { ...StyleSheet.absoluteFill, backgroundColor: shade(0.5), cursor: 'auto' },
});
