import { useEffect, useRef } from 'react';
import { StyleSheet, type TextInput, View } from 'react-native';
import { useStore } from 'zustand';
import { Composer, ComposerCover } from '../../components/controls/Composer.tsx';
import { IconButton } from '../../components/controls/IconButton.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { useTranslation } from '../../components/text/Translation.tsx';
import { colour, space } from '../../components/theme/theme.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import { isVisible } from '../../services/utils/text.ts';
import { Attachments } from './Attachments.tsx';
import type { ChatView } from './ChatView.ts';
import { hasKeys, hideKeyboard } from './hideKeyboard.web.ts';
import { QuickPrompts } from './QuickPrompts.tsx';
import { useChat } from './useChat.ts';

interface Props {
  view: ChatView;
  navigation: ScreenProps<'ChatScreen'>['navigation'];
}

/** Where the user writes, and stops the model. */
export function ChatComposer({ view, navigation }: Props) {
  const { session } = view;
  const { t } = useTranslation();
  const text = useChat(view, (state) => state.inputText);
  const isEmpty = useChat(view, ({ inputText, attachedImage }) => !isVisible(inputText) && !attachedImage);
  const enterSends = useChat(view, (state) => state.enterKeySends);
  const busy = useChat(view, ({ phase }) => isModelsTurn(phase));
  const loading = useChat(view, ({ phase }) => phase === 'loading');
  const offersPrompts = useChat(view, ({ entries, quickPrompts }) => !entries.length && quickPrompts.length > 0);
  const showsPrompts = useStore(view.store, (state) => state.showsQuickPrompts);

  useEffect(() => {
    if (!busy) return;
    hideKeyboard();
    view.showQuickPrompts(false);
  }, [busy, view]);

  // Ready to type at once, unless that would bring up a keyboard over half the chat.
  const field = useRef<TextInput>(null);
  useEffect(() => {
    if (!loading && hasKeys()) (field.current as HTMLElement | null)?.focus({ preventScroll: true });
  }, [loading]);

  return (
    <View style={styles.foot}>
      <Composer
        field={field}
        value={text}
        onChangeText={(changed) => session.setInput(changed)}
        onSend={() => session.sendMessage()}
        onAdd={() => view.show({ kind: 'actions' })}
        placeholder={t('Type your message here')}
        enterSends={enterSends}
        busy={busy}
        waits={loading || isEmpty}
        above={
          <>
            <QuickPrompts view={view} />
            <Attachments view={view} />
          </>
        }
        tools={
          offersPrompts ? (
            <IconButton
              icon={showsPrompts ? 'ph:lightbulb-fill' : 'ph:lightbulb'}
              label="Quick Prompts"
              aria-expanded={showsPrompts}
              color={showsPrompts ? colour.primary : colour.secondaryText}
              onPress={() => view.showQuickPrompts(!showsPrompts)}
            />
          ) : null
        }
        cover={
          loading ? (
            <Loading view={view} navigation={navigation} />
          ) : busy ? (
            <ComposerCover icon="ph:stop-fill" onPress={() => session.stopGenerating()}>
              {t('Stop')}
            </ComposerCover>
          ) : null
        }
      />
    </View>
  );
}

/** The bar reaches the end a little before the model is ready. */
const BAR = 1.1;

function Loading({ view, navigation }: Props) {
  const { t } = useTranslation();
  const progress = useChat(view, (state) => state.loadProgress);
  const estimate = useChat(view, (state) => state.loadEstimate);
  const hasFailed = useChat(view, (state) => state.engineError !== null);
  if (hasFailed) {
    return (
      <ComposerCover icon="ph:warning-circle" onPress={() => navigation.navigate('InferenceSettingsScreen')}>
        {t('Error starting REPL')}
      </ComposerCover>
    );
  }
  const left = estimate > 0 ? ` (ETA ${estimate}s)` : '';
  return (
    <ComposerCover share={progress * BAR} detail={t('(Only loads slowly the first time)')}>
      {`${t('Loading model...')}${left}`}
    </ComposerCover>
  );
}

const styles = StyleSheet.create({ foot: { paddingTop: space.xs, paddingBottom: 25 } });
