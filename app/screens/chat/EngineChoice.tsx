import { StyleSheet, View } from 'react-native';
import { Dialog } from '../../../design/Dialog.tsx';
import { space } from '../../../design/theme.ts';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { useChat } from '../../components/chat/useChat.ts';
import { Card } from '../../components/layout/Card.tsx';
import { LocalisedText } from '../../components/text/LocalisedText.tsx';
import { t } from '../../i18n/translation.ts';
import { shownAddress } from '../../services/utils/paths.ts';

/** Asks which of the character's engines to use. */
export function EngineChoice({ view }: { view: ChatView }) {
  const choices = useChat(view, (state) => state.engineChoices);
  if (!choices.length) return null;
  return (
    <Dialog icon="ph:cpu" title={t('Inference Engine')}>
      <LocalisedText as="note" style={styles.text}>
        You have multiple Inference Engines attached to this character. Please choose one.
      </LocalisedText>
      <View style={styles.cards}>
        {choices.map((settings, index) => (
          <Card
            key={index}
            lead="ph:book-open"
            title={settings.title || t('Custom Engine #{{number}}', { number: index + 1 })}
            detail={shownAddress(settings.modelPath)}
            onPress={() => view.session.selectInferenceSettings(settings)}
          />
        ))}
      </View>
    </Dialog>
  );
}

const styles = StyleSheet.create({
  text: { textAlign: 'center' },
  cards: { gap: space.m, marginTop: space.l },
});
