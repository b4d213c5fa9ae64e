/*
 * Explains sentiment detection and lets the user try it on typed text. A SentimentTest made for
 * this screen holds the text, the busy flag and the scores. Typing and the button call its
 * methods, and useStore draws the screen again when its state changes. Once there are scores,
 * shownSentiments turns them into pairs of label and score, and each pair becomes a tile.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, onPicture, radius, space } from '../../../design/theme.ts';
import { Field } from '../../components/controls/Field.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { t } from '../../i18n/translation.ts';
import { SENTIMENT_EMOJIS, type SentimentLabel } from '../../models/sentiments.ts';
import { SentimentTest, shownSentiments } from '../../services/avatars/SentimentTest.ts';

/**
 * Each note goes through t by itself before they are joined with a blank line, so a translation
 * covers one note and not the whole hint.
 */
const NOTES = [
  'Real-time sentiment detection during chatting. Enabling this app allows you to choose custom images for each sentiment your character expresses during chatting. Go to the Create Character mini-app to configure your images.',
  "Additionally, enabling this app improves the accuracy of Veyra's Toolkit by using sentiment analysis when choosing a suitable tool to use.",
];

/** Explains "Sentiment Detection", with a field to test it. */
export default function CharacterExpressionsAppScreen({ navigation }: ScreenProps<'CharacterExpressionsAppScreen'>) {
  // The function passed to useState runs only for the first render, so the typed text and the
  // scores survive later ones. A test created directly in the body would start afresh each time.
  const [test] = useState(() => new SentimentTest());
  const { text, busy, scores } = useStore(test.state);
  // Passes on what disableDrawerOnEntry returns, so that React can use it as the cleanup of the
  // effect.
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  return (
    <Screen picture="apps/characterexpressions/thumbnail.jpg" cover={0.8}>
      <Header title={t('Sentiment Detection')} text={t('Better sentiment detection')} onBack={navigation.goBack} />
      <Body gap={space.l}>
        <Hint>{NOTES.map((note) => t(note)).join('\n\n')}</Hint>
        <Field
          multiline
          value={text}
          onChangeText={(typed) => test.setText(typed)}
          placeholder={t('Test sentiment detection by inputting some text here')}
        />
        <Button busy={busy} onPress={() => void test.testSentiment()}>
          {t('Detect Sentiment')}
        </Button>
        {scores ? (
          <View style={styles.tiles} aria-live="polite">
            {shownSentiments(scores).map(([label, score]) => (
              <SentimentTile key={label} label={label} score={score} />
            ))}
          </View>
        ) : null}
        <Text as="small" style={styles.remark}>
          {t(
            'Percentages may not add up to 100% because there are values below the cut-off threshold that is not shown.',
          )}
        </Text>
      </Body>
    </Screen>
  );
}

/** Stronger emotions have a stronger blue. */
function SentimentTile({ label, score }: { label: SentimentLabel; score: number }) {
  // The score is used as a fraction: 0.876 gives a blue layer with opacity 0.876 and the text 88%.
  // The layer is a separate view behind the text, because an opacity on the tile itself would fade
  // the text and the border too.
  return (
    <View style={styles.tile}>
      <View style={[StyleSheet.absoluteFill, styles.strength, { opacity: score }]} />
      <Text as="strong" style={onPicture}>
        {`${SENTIMENT_EMOJIS[label]} ${t(label)} (${Math.round(score * 100)}%)`}
      </Text>
    </View>
  );
}

/**
 * The blue layer fills the whole tile, so the tile needs its hidden overflow to cut that layer to
 * the rounded corners.
 */
const styles = StyleSheet.create({
  tiles: { flexDirection: 'row', flexWrap: 'wrap', gap: space.s },
  tile: {
    flexGrow: 1,
    alignItems: 'center',
    justifyContent: 'center',
    minHeight: 48,
    paddingHorizontal: space.m,
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: colour.text,
    overflow: 'hidden',
  },
  strength: { backgroundColor: colour.primary },
  remark: { color: colour.warning },
});
