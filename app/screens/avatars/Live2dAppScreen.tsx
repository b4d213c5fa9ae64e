import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { phone } from '../../../phone/ports/phone.ts';
import { Button } from '../../components/controls/Button.tsx';
import { IconButton } from '../../components/controls/IconButton.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Card } from '../../components/layout/Card.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import { disableDrawerOnEntry } from '../../components/navigation/drawer.ts';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { BusyPopup } from '../../components/overlays/BusyPopup.tsx';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { colour, space } from '../../components/theme/theme.ts';
import { LIVE2D_TUTORIAL_URL } from '../../config/services.ts';
import type { Live2DModel } from '../../services/avatars/Live2DModel.ts';
import { Live2DModels } from '../../services/avatars/Live2DModels.ts';
import { Live2DViewer } from './Live2DViewer.tsx';
import { MODEL_ICON } from './modelIcon.ts';

/** The user's Live2D models. */
export default function Live2dAppScreen({ navigation }: ScreenProps<'Live2dAppScreen'>) {
  const { t } = useTranslation();
  const [screen] = useState(() => new Live2DModels());
  const { models, extracting, viewed } = useStore(screen.state);
  useEffect(() => void screen.load().catch(console.warn), [screen]);
  useEffect(() => disableDrawerOnEntry(navigation), [navigation]);
  return (
    <Screen picture="apps/live2d/thumbnail.jpg" cover={0.8}>
      <Header
        title={t('Live2D')}
        text={t('Preview your Live2D models for your characters')}
        onBack={navigation.goBack}
      />
      <Body gap={space.m}>
        <Button icon="ph:file-zip" onPress={() => void screen.import()}>
          {t('Import Live2D Model')}
        </Button>
        {models.map((model) => (
          <ModelRow key={model.name} model={model} screen={screen} />
        ))}
        {LIVE2D_TUTORIAL_URL ? (
          <Button kind="quiet" soft icon="ph:question" onPress={() => void phone.links.open(LIVE2D_TUTORIAL_URL)}>
            {t('How does this work? (Tap here for a tutorial)')}
          </Button>
        ) : null}
      </Body>
      {viewed ? <Live2DViewer model={viewed} screen={screen} /> : null}
      <BusyPopup visible={extracting}>{t('Extracting Live2D model...')}</BusyPopup>
    </Screen>
  );
}

function ModelRow({ model, screen }: { model: Live2DModel; screen: Live2DModels }) {
  const { t } = useTranslation();
  const name = t(model.name);
  return (
    <Card
      lead={<AppIcon source={MODEL_ICON} size={54} />}
      title={name}
      detail={`${t('Animations: 0')}\n${t('Expressions: ')}${model.expressions.length}`}
      end={
        <View style={{ flexDirection: 'row' }}>
          <IconButton
            icon="ph:eye"
            label={`${t('View')}: ${name}`}
            color={colour.primary}
            onPress={() => screen.view(model)}
          />
          <IconButton
            icon="ph:trash"
            label={`${t('Delete')}: ${name}`}
            color={colour.muted}
            onPress={() => void screen.delete(model.name)}
          />
        </View>
      }
    />
  );
}
