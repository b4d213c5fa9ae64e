/*
 * Creates the objects behind the screen and shares them among its sections. One TextTranslation
 * serves the text pages, one ChatTranslation serves the chat settings, and the licences read both.
 * The store of downloaded models is imported ready-made, so it is neither created nor closed here.
 * Mounting refreshes the downloads and opens both translations, while unmounting closes the text
 * translation.
 */
import { useEffect, useState } from 'react';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { RunningDownloads } from '../../components/overlays/RunningDownloads.tsx';
import { t } from '../../i18n/translation.ts';
import { findApp } from '../../models/apps/VEYRA_APPS.ts';
import { ChatTranslation } from '../../services/voice/translation/ChatTranslation.ts';
import { pairModels } from '../../services/voice/translation/PairModels.ts';
import { TextTranslation } from '../../services/voice/translation/TextTranslation.ts';
import { ChatLanguages } from './ChatLanguages.tsx';
import { PairLicences } from './PairLicences.tsx';
import { TextPages } from './TextPages.tsx';

/** Translates texts, and has the settings for translated chats. */
export default function TranslatorAppScreen({ navigation }: ScreenProps<'TranslatorAppScreen'>) {
  // The function given to useState runs for the initial state only, so later renders keep the same
  // object. Calling the constructor in the body would replace it, and its state, on each render.
  const [text] = useState(() => new TextTranslation());
  const [chats] = useState(() => new ChatTranslation());
  useEffect(() => {
    // The three calls start together and none waits for another, so the sections have to render
    // with partly loaded state.
    void pairModels.refresh();
    void text.open();
    void chats.open();
    // React does not wait for a cleanup, so closing carries on after the screen is gone. A failure
    // is logged instead of becoming an unhandled rejection.
    return () => void text.close().catch(console.warn);
  }, [text, chats]);
  // Drops the result of the download, as onDownload promises none. The text pages and the chat
  // settings share this function.
  const download = async (pair: string) => void (await pairModels.download(pair));
  return (
    <Screen picture={findApp('TranslatorAppScreen')?.thumbnail}>
      <Header
        title={t('Offline Translator')}
        text={t('Translate text to different languages locally')}
        onBack={navigation.goBack}
      />
      <Body gap={20} aboveButtons keyboardShouldPersistTaps="handled">
        <TextPages text={text} models={pairModels} navigation={navigation} onDownload={download} />
        <PairLicences text={text} chats={chats} models={pairModels} />
        <Hint>{t('The translator works completely offline. Your texts never leave this computer.')}</Hint>
        <ChatLanguages chats={chats} models={pairModels} onDownload={download} />
      </Body>
      <RunningDownloads />
    </Screen>
  );
}
