/*
 * Lists the Live2D models and lets the user import, view and delete them. One Live2DModels object
 * belongs to the mounted screen and is shared with the rows and the viewer. It loads the models
 * after the first render, and its store decides what is drawn: the list, the viewer while a model
 * is viewed, and the popup during extraction.
 */
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { colour, space } from '../../../design/theme.ts';
import { Live2DModelCard } from '../../components/avatars/Live2DModelCard.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { BusyPopup } from '../../components/overlays/BusyPopup.tsx';
import { LIVE2D_TUTORIAL_URL } from '../../config/services.ts';
import { t } from '../../i18n/translation.ts';
import type { Live2DModel } from '../../services/avatars/Live2DModel.ts';
import { Live2DModels } from '../../services/avatars/Live2DModels.ts';
import { openAddress } from '../../services/links/openAddress.ts';
import { Live2DViewer } from './Live2DViewer.tsx';

/** The user's Live2D models. */
export default function Live2dAppScreen({ navigation }: ScreenProps<'Live2dAppScreen'>) {
  // Created once by the function passed to useState. A new library on a later render would lose
  // the loaded list and run the load effect again.
  const [library] = useState(() => new Live2DModels());
  const { models, extracting, viewed } = useStore(library.state);
  // With void the effect returns undefined, since React accepts only a cleanup function or nothing
  // there, not a promise. A failed load is only logged, and the list then shows what the store
  // holds.
  useEffect(() => void library.load().catch(console.warn), [library]);
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  // The viewer is mounted only while a model is viewed, so its local state, such as a drawing
  // error, is gone after closing. The tutorial button is left out if no address is configured.
  return (
    <Screen picture="apps/live2d/thumbnail.jpg" cover={0.8}>
      <Header
        title={t('Live2D')}
        text={t('Preview your Live2D models for your characters')}
        onBack={navigation.goBack}
      />
      <Body gap={space.m}>
        <Button icon="ph:file-zip" onPress={() => void library.import()}>
          {t('Import Live2D Model')}
        </Button>
        {models.map((model) => (
          <ModelRow key={model.name} model={model} library={library} />
        ))}
        {LIVE2D_TUTORIAL_URL ? (
          <Button kind="quiet" soft icon="ph:question" onPress={() => void openAddress(LIVE2D_TUTORIAL_URL)}>
            {t('How does this work? (Tap here for a tutorial)')}
          </Button>
        ) : null}
      </Body>
      {viewed ? <Live2DViewer model={viewed} library={library} /> : null}
      <BusyPopup visible={extracting}>{t('Extracting Live2D model...')}</BusyPopup>
    </Screen>
  );
}

/**
 * The translated name serves only the button labels, which tell the rows apart for screen readers.
 * Deleting needs the untranslated name, which is also the key of the row, so names must be unique
 * in the list.
 */
function ModelRow({ model, library }: { model: Live2DModel; library: Live2DModels }) {
  const name = t(model.name);
  return (
    <Live2DModelCard
      model={model}
      end={
        <View style={{ flexDirection: 'row' }}>
          <IconButton
            icon="ph:eye"
            label={`${t('View')}: ${name}`}
            color={colour.primary}
            onPress={() => library.view(model)}
          />
          <IconButton
            icon="ph:trash"
            label={`${t('Delete')}: ${name}`}
            color={colour.muted}
            onPress={() => void library.delete(model.name)}
          />
        </View>
      }
    />
  );
}
