import { useEffect } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { hideKeyboard } from '../../components/chat/hideKeyboard.web.ts';
import { LoadingCover } from '../../components/chat/LoadingCover.tsx';
import { Composer, ComposerCover } from '../../components/controls/Composer.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { findLack } from '../../services/chat/scene/stageEngine.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import { isVisible } from '../../services/utils/text.ts';
import type { SceneView } from './SceneView.ts';

interface Props {
  view: SceneView;
  /** The engine didn't start: leads to where that can be changed. */
  onMend: (lack: 'model' | 'mini-app' | undefined) => void;
}

/** Words become a line of the chosen speaker; without them he is asked for his next one. */
export function SceneComposer({ view, onMend }: Props) {
  const { chat } = view;
  const { t } = useTranslation();
  const text = useStore(chat.store, (state) => state.inputText);
  const enterSends = useStore(chat.store, (state) => state.enterKeySends);
  const phase = useStore(chat.store, (state) => state.phase);
  const busy = isModelsTurn(phase);
  const lack = useStore(chat.store, ({ engineError }) => findLack(engineError ?? ''));
  useEffect(() => {
    if (busy) hideKeyboard();
  }, [busy]);

  const send = () => void chat.sendMessage();
  const isWaiting = phase !== "user's turn";
  return (
    <View style={styles.foot}>
      <Composer
        value={text}
        onChangeText={(changed) => chat.setInput(changed)}
        onSend={send}
        onAdd={() => view.show({ kind: 'actions' })}
        placeholder={t('Type your message here')}
        enterSends={enterSends}
        busy={busy}
        waits={isWaiting}
        action={
          isVisible(text) ? undefined : { icon: 'ph:play-fill', label: 'Play', disabled: isWaiting, onPress: send }
        }
        cover={
          phase === 'loading' ? (
            <LoadingCover store={chat.store} onMend={() => onMend(lack)} remedy={lack && t(REMEDIES[lack])} />
          ) : busy ? (
            <ComposerCover icon="ph:stop-fill" onPress={() => void chat.stopGenerating()}>
              {t(phase === 'stopping' ? 'Stopping...' : 'Stop')}
            </ComposerCover>
          ) : null
        }
      />
    </View>
  );
}

const REMEDIES = { model: 'Choose a model', 'mini-app': 'Browse Apps' } as const;

const styles = StyleSheet.create({ foot: { paddingBottom: 25 } });
