/*
 * Builds the screen for looking through characters' long-term memories and for changing them and
 * their settings. One MemoryBrowser belongs to the mounted screen: its store decides what is
 * rendered, and taps go back as calls on the browser or on its settings, so the data isn't copied
 * into component state. A spinner stands in for the body until the browser has loaded. The edit
 * dialog and the ingestion sheet lie outside the body and depend on their own conditions instead.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { space } from '../../../design/theme.ts';
import { CharacterChoice } from '../../components/controls/CharacterChoice.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { UninterruptibleProcessingBottomSheet } from '../../components/overlays/UninterruptibleProcessingBottomSheet.tsx';
import { Spinner } from '../../components/pictures/Spinner.tsx';
import { t } from '../../i18n/translation.ts';
import { LONG_TERM_MEMORY_APP } from '../../models/apps/VEYRA_APPS.ts';
import { MemoryBrowser } from '../../services/memory/browser/MemoryBrowser.ts';
import { CharacterMemories } from './CharacterMemories.tsx';
import { CharacterSettings } from './CharacterSettings.tsx';
import { ConstructionSection } from './ConstructionSection.tsx';
import { EditClusterModal } from './EditClusterModal.tsx';
import { RecallSettings } from './RecallSettings.tsx';

/**
 * This and the next text reach t() only during rendering, so the translation isn't fixed when the
 * module loads.
 */
const NOT_ALLOWED =
  'Background tasks are RESTRICTED for Veyra. Please allow Veyra to run background tasks in your system settings. Background tasks are essential for Long Term Memory to operate.';
const INVITATION =
  'Select a character below to view their long term memory. Tap on a node to see detailed information about its cluster.';

/** Memories of the characters, and the settings of the long-term memory. */
export default function LongTermMemoryScreen({ navigation, route }: ScreenProps<'LongTermMemoryScreen'>) {
  // Passing a function keeps later renders from building another browser, which would lose the
  // selection and the loaded memories.
  const [browser] = useState(() => new MemoryBrowser());
  // There is no selector, so a change anywhere in the browser's state renders the whole screen
  // again.
  const { hasLoaded, characters, selected, cluster, isEditing, background } = useStore(browser.state);
  const characterId = route.params?.characterId;
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  // `void` hides the result from React, which would otherwise take it for a cleanup function. The
  // effect runs again when the route brings another character id; without route parameters the id
  // is undefined.
  useEffect(() => void browser.init(characterId), [browser, characterId]);
  // With no history there is nothing to go back to, so the screen is replaced by the welcome
  // screen.
  const goBack = () => (navigation.canGoBack() ? navigation.goBack() : navigation.replace('WelcomeScreen', {}));
  return (
    <Screen picture={LONG_TERM_MEMORY_APP.thumbnail} focus="80%" cover={0.7}>
      <Header title={t('Long Term Memory')} text={t("View and edit Veyra's memory")} onBack={goBack} />
      {hasLoaded ? (
        <Body>
          {background === 'available' ? null : <Hint tone="error">{t(NOT_ALLOWED)}</Hint>}
          <View style={styles.choice}>
            <Hint>{t(INVITATION)}</Hint>
            <CharacterChoice
              label={t('Memories')}
              characters={characters}
              chosen={selected?.id}
              onChoose={(id) => browser.choose(id)}
            />
          </View>
          {selected ? (
            <>
              <CharacterMemories browser={browser} character={selected} />
              <CharacterSettings settings={browser.settings} characterId={selected.id} />
            </>
          ) : null}
          <ConstructionSection browser={browser} />
          <RecallSettings settings={browser.settings} />
        </Body>
      ) : (
        <Spinner fills />
      )}
      {selected && cluster && isEditing ? (
        <EditClusterModal
          characterId={selected.id}
          memory={cluster}
          onSave={() => void browser.onSaveCluster()}
          onCancel={() => browser.onCancelEditCluster()}
        />
      ) : null}
      <IngestionSheet browser={browser} />
    </Screen>
  );
}

/**
 * Subscribing here rather than in the screen means that a change of the ingestion status renders
 * only this sheet again.
 */
function IngestionSheet({ browser }: { browser: MemoryBrowser }) {
  const { isRunning, status } = useStore(browser.ingestion.state);
  return isRunning ? <UninterruptibleProcessingBottomSheet status={status} /> : null;
}

const styles = StyleSheet.create({ choice: { gap: space.xl, marginBottom: -space.s } });
