/*
 * Lets the user switch translated chats on and choose the languages, drawn as a chain from the
 * input through the model to the output. The languages live in the store of ChatTranslation and
 * the installed pairs in that of PairModels; the components read both and write by calling methods
 * on chats. Each step of the chain needs a model for its pair, so Link shows whether that one is
 * there, and Missing offers all absent ones at once. Downloads go through the callback of the
 * parent.
 */
import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Icon } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { SwitchRow } from '../../components/controls/SwitchRow.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Section } from '../../components/layout/Section.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { t } from '../../i18n/translation.ts';
import { findApp } from '../../models/apps/VEYRA_APPS.ts';
import { AVAILABLE_LANGUAGES } from '../../models/languages.ts';
import { type ChatTranslation, pairsOf } from '../../services/voice/translation/ChatTranslation.ts';
import type { PairModels } from '../../services/voice/translation/PairModels.ts';
import { SelectLanguageModal } from './SelectLanguageModal.tsx';

const EXPLANATION =
  'Veyra can automatically translate your chats to your preferred language even if the LLM does not natively support that language.';

interface Props {
  chats: ChatTranslation;
  models: PairModels;
  /**
   * Missing waits for this promise before it asks for the next pair, so it should settle when the
   * download has ended, not when it has begun.
   */
  onDownload: (pair: string) => Promise<void>;
}

/** Settings for translated chats: the user's language, the model's language, and the language of the replies. */
export function ChatLanguages({ chats, models, onDownload }: Props) {
  // Null means that chats are not translated: the switch is then off and the chain is hidden.
  const languages = useStore(chats.state, (state) => state.languages);
  // Holds the end of the chain being chosen, and undefined keeps the language modal closed.
  const [choosing, setChoosing] = useState<'input' | 'output'>();
  // A code without an entry in the table is shown as it is, so an unknown language still has a
  // label.
  const nameOf = (code: string) => {
    const language = AVAILABLE_LANGUAGES[code];
    return language ? t(language.langName) : code;
  };
  // The modal hands back a pair, not a single language, and does not know which end it was opened
  // for. Since it is drawn only while choosing is set, anything but input means output here.
  const select = (pair: string) =>
    void (choosing === 'input' ? chats.selectInputPair(pair) : chats.selectOutputPair(pair));
  // The pair is written as source, hyphen, target, so going from de to en gives "de-en". Link
  // looks up exactly this string among the downloaded pairs, so the form and the order matter.
  const link = (from: string, to: string) => (
    <Link
      models={models}
      pair={`${from}-${to}`}
      label={`${t('Download')}: ${nameOf(from)} → ${nameOf(to)}`}
      onDownload={onDownload}
    />
  );
  // For a user who writes and reads German with an English model, the links are de-en before the
  // model and en-de after it, two separate downloads. The station of the model is a plain view,
  // since its language can't be chosen here.
  return (
    <Section title={t('Settings')}>
      <SwitchRow
        label={t('Automatically translate chats')}
        value={languages !== null}
        onValueChange={(isOn) => void chats.toggle(isOn)}
      />
      {languages ? (
        <View style={styles.chain}>
          <Press onPress={() => setChoosing('input')} style={styles.station}>
            <Text as="small">{t('Input')}</Text>
            <Text as="strong" style={styles.chosen}>
              {nameOf(languages.fromLang)}
            </Text>
          </Press>
          {link(languages.fromLang, languages.modelLang)}
          <View style={styles.station}>
            <View style={styles.model}>
              <AppImage source={findApp('InferenceSettingsScreen')?.icon} style={styles.brain} />
              <Text as="small">{t('LLM')}</Text>
            </View>
            <Text as="strong" style={styles.name}>
              {nameOf(languages.modelLang)}
            </Text>
          </View>
          {link(languages.modelLang, languages.toLang)}
          <Press onPress={() => setChoosing('output')} style={styles.station}>
            <Text as="small">{t('Output')}</Text>
            <Text as="strong" style={styles.chosen}>
              {nameOf(languages.toLang)}
            </Text>
          </Press>
        </View>
      ) : null}
      <Missing chats={chats} models={models} onDownload={onDownload} />
      <Hint>{t(EXPLANATION)}</Hint>
      {choosing ? (
        <SelectLanguageModal models={models} onSelect={select} onClose={() => setChoosing(undefined)} />
      ) : null}
    </Section>
  );
}

/** Offers to download missing models. Chats are translated only if both are installed. */
function Missing({ chats, models, onDownload }: Props) {
  const languages = useStore(chats.state, (state) => state.languages);
  const downloaded = useStore(models.state, (state) => state.downloadedPairs);
  // While the languages or the list of downloaded pairs are not there, nothing counts as missing,
  // so the button does not flash up during loading. If de-en and en-de are needed and de-en is
  // installed, en-de remains.
  const missing = languages && downloaded ? pairsOf(languages).filter((pair) => !downloaded.includes(pair)) : [];
  const download = async () => {
    // The pairs are fetched one after another. The loop keeps the array from the render in which
    // the button was pressed, so it isn't disturbed when the store reports the first pair as
    // installed. If one download rejects, the later ones are not started.
    for (const pair of missing) await onDownload(pair);
  };
  return missing.length ? (
    <Button soft icon="ph:cloud-arrow-down-fill" onPress={() => void download()}>
      {t('Download Model')}
    </Button>
  ) : null;
}

interface LinkProps extends Omit<Props, 'chats'> {
  pair: string;
  /** Label of the download. */
  label: string;
}

/** An arrow, or a button to download the missing model. */
function Link({ models, pair, label, onDownload }: LinkProps) {
  // The selector returns the answer for this pair and not the whole list, so another pair being
  // installed does not redraw this link.
  const isDownloaded = useStore(models.state, (state) => state.downloadedPairs?.includes(pair));
  if (isDownloaded) return <Icon name="ph:arrow-right" size={18} color={colour.secondaryText} />;
  return (
    <IconButton
      icon="ph:cloud-arrow-down-fill"
      label={label}
      size={20}
      color={colour.primary}
      touchMargin={8}
      onPress={() => onDownload(pair)}
      style={styles.download}
    />
  );
}

/**
 * The download button is 28 wide with margins of -5 on both sides, so it takes up 18 in the chain,
 * the same as the arrow that replaces it. The stations therefore keep their places when a download
 * finishes.
 */
const styles = StyleSheet.create({
  chain: { flexDirection: 'row', alignItems: 'center', gap: space.s },
  station: {
    flex: 1,
    alignItems: 'center',
    justifyContent: 'center',
    gap: 2,
    minHeight: 72,
    paddingHorizontal: space.xs,
    paddingVertical: space.s,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
  },
  name: { textAlign: 'center' },
  chosen: { textAlign: 'center', color: colour.primary },
  model: { flexDirection: 'row', alignItems: 'center', gap: 5 },
  brain: { width: 16, height: 16, borderRadius: 4.5 },
  download: { width: 28, height: 28, marginHorizontal: -5 },
});
