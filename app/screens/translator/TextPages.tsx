/*
 * Stacks two cards, the editable source text and its read-only translation, with a swap button
 * overlapping both. Typing goes to text.write, and the result comes back through the state of the
 * same object, which is only rendered here. That object also holds the dictation driven by the
 * microphone button. The downloaded pairs in PairModels decide whether deleting, downloading or a
 * notice is offered. Either language button opens the same picker, since source and target are
 * chosen together as a pair.
 */
import { useEffect, useRef, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, glyphOnFill, radius, space, textScale, type } from '../../../design/theme.ts';
import { TextField } from '../../components/controls/TextField.tsx';
import { useCopy } from '../../components/controls/useCopy.ts';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { t } from '../../i18n/translation.ts';
import { AVAILABLE_LANGUAGE_PAIRS } from '../../models/languagePairs.ts';
import type { Dictation } from '../../services/voice/translation/Dictation.ts';
import { OpusMTService } from '../../services/voice/translation/OpusMTService.ts';
import type { PairModels } from '../../services/voice/translation/PairModels.ts';
import type { TextTranslation } from '../../services/voice/translation/TextTranslation.ts';
import { LanguageButton } from './LanguageButton.tsx';
import { SelectLanguageModal } from './SelectLanguageModal.tsx';

type Navigation = ScreenProps<'TranslatorAppScreen'>['navigation'];

/**
 * The caller creates text and models. Downloads are only requested, through onDownload, while a
 * deletion is called on models directly.
 */
interface Props {
  text: TextTranslation;
  models: PairModels;
  navigation: Navigation;
  onDownload: (pair: string) => void;
}

/**
 * A window height in density-independent pixels. Below it both text fields take the low style,
 * with a minimum height of 56 instead of 96 and a maximum height; exactly 600 still gets the
 * normal fields.
 */
const LITTLE_ROOM = 600;

/**
 * Counts typed line breaks, not wrapped lines. "a\nb\nc" splits into 3 parts and is short, while a
 * fourth line or a 101st character makes the text long.
 */
const isLong = (text: string) => text.length > 100 || text.split('\n').length > 3;

/** The user's text, and its translation below. */
export function TextPages({ text, models, navigation, onDownload }: Props) {
  const { pair, input, translation, isLoading } = useStore(text.state);
  // This has three values: undefined until the list of downloads is known, then true or false. The
  // placeholder of the translation compares with false, so it does not ask for a download while
  // the answer is pending.
  const isDownloaded = useStore(models.state, (state) => state.downloadedPairs?.includes(pair));
  const { isCopied, copy } = useCopy();
  // The picker is mounted only while this is true, so its search text starts empty each time it
  // opens.
  const [isChoosing, setIsChoosing] = useState(false);
  // This is the height without the keyboard.
  const { height } = useWindowDimensions();
  // The result is destructured at once, so getModelFromPair has to return an object for whichever
  // pair is selected, even one whose model can't be downloaded.
  const { fromLangName, toLangName } = OpusMTService.getModelFromPair(pair);
  const choose = () => setIsChoosing(true);
  // Later entries win over earlier ones. Both fields share this list, so the translation follows
  // the length of the input and not its own. With a window height of 560 and an input of 150
  // characters, all three styles apply.
  const field = [styles.field, height < LITTLE_ROOM && styles.low, isLong(input) && styles.long];
  return (
    <View>
      <View style={styles.page}>
        <View style={styles.head}>
          <LanguageButton name={t(fromLangName)} onPress={choose} />
          <Availability pair={pair} models={models} onDownload={onDownload} />
        </View>
        <TextField
          multiline
          readOnly={isLoading}
          value={input}
          onChangeText={(typed) => text.write(typed)}
          placeholder={t(isLoading ? 'Loading model...' : 'Enter text to translate')}
          style={field}
        />
        <SpeechLine dictation={text.dictation} navigation={navigation} />
      </View>
      <IconButton
        icon="ph:arrows-down-up"
        label={t('Swap languages')}
        size={20}
        onPress={() => void text.swapLanguages()}
        style={styles.swap}
      />
      <View style={[styles.page, styles.result]}>
        <View style={styles.head}>
          <LanguageButton name={t(toLangName)} onPress={choose} />
          <IconButton
            icon={isCopied ? 'ph:check' : 'ph:copy'}
            label={t('Copy translation')}
            size={20}
            color={isCopied ? colour.good : colour.secondaryText}
            disabled={!translation}
            onPress={() => void copy(translation)}
          />
        </View>
        <TextField
          multiline
          readOnly
          value={translation}
          aria-label={t('Translation')}
          placeholder={t(
            isDownloaded !== false
              ? 'Translated text will appear here'
              : 'Download the translation model to start translating!',
          )}
          style={[field, styles.last]}
        />
      </View>
      {isChoosing ? (
        <SelectLanguageModal
          models={models}
          onSelect={(chosen) => void text.selectPair(chosen)}
          onClose={() => setIsChoosing(false)}
        />
      ) : null}
    </View>
  );
}

/** Shows whether the model is installed, can be downloaded, or doesn't exist. */
function Availability({ pair, models, onDownload }: Pick<Props, 'models' | 'onDownload'> & { pair: string }) {
  const downloadedPairs = useStore(models.state, (state) => state.downloadedPairs);
  // Nothing is drawn until the list is known. Otherwise a pair that is already on the device would
  // briefly offer its download.
  if (!downloadedPairs) return null;
  // Tested before the available pairs, so a downloaded model can still be deleted when its pair is
  // not among them.
  if (downloadedPairs.includes(pair)) {
    return (
      <>
        <View role="img" aria-label={t('Downloaded')}>
          <Icon name="ph:check-circle-fill" size={20} color={colour.good} />
        </View>
        <IconButton
          icon="ph:trash"
          label={t('Delete Model')}
          size={20}
          color={colour.muted}
          onPress={() => void models.delete(pair)}
        />
      </>
    );
  }
  // Reached only for pairs that are not on the device. The notice takes the place of the download
  // button, so this component never requests a pair outside the list.
  if (!AVAILABLE_LANGUAGE_PAIRS.includes(pair)) {
    return (
      <View style={styles.offer}>
        <Icon name="ph:cloud-slash-fill" size={20} color={colour.danger} />
        <Text as="strong">{t('Model not available')}</Text>
      </View>
    );
  }
  // The remaining case: the pair is available but not downloaded. Once the store lists it as
  // downloaded, the component renders again and shows the check mark and the delete button
  // instead.
  return (
    <Press onPress={() => onDownload(pair)} style={styles.offer}>
      <Icon name="ph:cloud-arrow-down-fill" size={20} color={colour.primary} />
      <Text as="strong" style={styles.blue}>
        {t('Download Model')}
      </Text>
    </Press>
  );
}

/** The status of the recogniser, and the button to hold while speaking. */
function SpeechLine({ dictation, navigation }: { dictation: Dictation; navigation: Navigation }) {
  // The status is a key for t() and is announced politely when it changes. The button stays
  // disabled and grey until isReady is true.
  const { status, isReady } = useStore(dictation.state);
  // Holds the function that gives the drawer back. It starts as a function that does nothing, so
  // the cleanup can call it without a check even if the button was never pressed. A ref is enough,
  // as nothing drawn depends on it.
  const freeDrawer = useRef(() => {});
  // Covers a screen that goes away while the button is held, when onPressOut may not come. The ref
  // is read at cleanup time and so yields the function of the latest press. After a normal release
  // it is called a second time, so it has to tolerate repeated calls.
  useEffect(() => () => freeDrawer.current(), []);
  return (
    <View style={styles.foot}>
      <Text as="note" aria-live="polite" style={styles.status}>
        {t(status)}
      </Text>
      <Press
        aria-label={t('Hold to speak')}
        disabled={!isReady}
        onPressIn={() => {
          // The drawer is disabled before dictation starts, so that a finger sliding sideways
          // while it holds the button does not open it.
          freeDrawer.current = disableDrawerOnEntry(navigation);
          // Not awaited, so the finger may lift while press() is still starting. Dictation then
          // gets release() before the promise of press() has settled.
          void dictation.press();
        }}
        onPressOut={() => {
          // Frees the drawer before the dictation is released, so it comes back even if release()
          // throws.
          freeDrawer.current();
          dictation.release();
        }}
        style={[styles.speak, !isReady && styles.silent]}
      >
        <View style={glyphOnFill}>
          <Icon name="ph:microphone-fill" />
        </View>
      </Press>
    </View>
  );
}

/**
 * The negative margins of swap pull the cards together under the button, and its zIndex keeps it
 * above the result card, which is drawn after it. The maximum height of low is three text lines: 3
 * × 28 = 84, with both numbers scaled by textScale. Changing the line height of field means
 * changing that maximum too.
 */
const styles = StyleSheet.create({
  blue: { color: colour.primary },
  page: {
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.page,
    ...elevation.card,
  },
  result: { marginTop: space.s, backgroundColor: colour.pageTint, borderColor: colour.pageTintLine },
  head: { flexDirection: 'row', flexWrap: 'wrap', alignItems: 'center', minHeight: 48, paddingHorizontal: space.xs },
  offer: { flexDirection: 'row', alignItems: 'center', gap: 6, minHeight: 44, paddingHorizontal: space.m },
  field: {
    fontSize: 20 * textScale,
    lineHeight: 28 * textScale,
    minHeight: 96,
    paddingHorizontal: space.l,
  },
  low: { minHeight: 56, maxHeight: 84 * textScale },
  long: type.body,
  last: { marginBottom: space.l },
  foot: { flexDirection: 'row', alignItems: 'center', padding: space.s, paddingLeft: space.l },
  // Keeps the last line above the swap button.
  status: { flex: 1, paddingBottom: space.m },
  speak: {
    width: 48,
    height: 48,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.full,
    backgroundColor: colour.primary,
  },
  silent: { backgroundColor: colour.greyLine },
  // Between the two texts.
  swap: {
    alignSelf: 'center',
    zIndex: 1,
    marginTop: -20,
    marginBottom: -28,
    backgroundColor: colour.seam,
    borderWidth: 1,
    borderColor: colour.hairline,
    ...elevation.card,
  },
});
