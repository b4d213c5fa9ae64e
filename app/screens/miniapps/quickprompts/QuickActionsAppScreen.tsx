import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../components/controls/IconButton.tsx';
import { Body } from '../../../components/layout/Body.tsx';
import { Card } from '../../../components/layout/Card.tsx';
import { Header } from '../../../components/layout/Header.tsx';
import { Hint } from '../../../components/layout/Hint.tsx';
import { Screen } from '../../../components/layout/Screen.tsx';
import { Section } from '../../../components/layout/Section.tsx';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { Portrait } from '../../../components/pictures/Portrait.tsx';
import { useTranslation } from '../../../components/text/Translation.tsx';
import { useTranslate } from '../../../components/text/useTranslate.ts';
import { colour } from '../../../components/theme/theme.ts';
import { DEFAULT_QUICK_ACTIONS } from '../../../models/quickActions.ts';
import type { QuickAction } from '../../../services/database/QuickActionTable.ts';
import { QuickPrompts, shortenPrompt } from '../../../services/quickprompts/QuickPrompts.ts';
import { QuickActionEditor } from './QuickActionEditor.tsx';

export default function QuickActionsAppScreen({ navigation }: ScreenProps<'QuickActionsAppScreen'>) {
  const { t } = useTranslation();
  const translate = useTranslate();
  const [prompts] = useState(() => new QuickPrompts(translate));
  const { actions, edited } = useStore(prompts.state);
  const [unfolded, setUnfolded] = useState<string>();
  useEffect(() => {
    prompts.load().catch(console.error);
    return prompts.closeEditor;
  }, [prompts]);

  const card = (action: QuickAction, index: number) => {
    const key = `${action.id ? 'own' : 'template'} ${index}`;
    const title = action.id ? action.title : t(action.title);
    const prompt = key === unfolded ? action.prompt : shortenPrompt(action.prompt);
    return (
      <Card
        key={key}
        lead={<Portrait source={prompts.pictureOf(action)} name="" size={44} />}
        title={title}
        detail={action.id ? prompt : t(prompt)}
        onPress={() => setUnfolded(key === unfolded ? undefined : key)}
        end={
          <IconButton
            icon="ph:pencil-simple"
            label={`${t('Edit')} ${title}`}
            color={colour.primary}
            onPress={() => void prompts.edit(action)}
          />
        }
      />
    );
  };

  return (
    <Screen picture="characters/davuz_bg.jpg" cover={0.85}>
      <Header
        title={t('Quick Prompts')}
        text={t('Configure quick actions when starting a chat')}
        onBack={navigation.goBack}
      />
      <Body>
        <View style={{ gap: 10 }}>
          <Hint>{t('Add your own quick actions to process text shared to Veyra from other apps.')}</Hint>
          <Card
            adds
            lead="ph:plus"
            title={t('Add Shortcut')}
            detail={t('Add a custom shortcut')}
            onPress={() => void prompts.edit()}
          />
          {actions.map(card)}
        </View>
        <Section title={t('Templates')}>{DEFAULT_QUICK_ACTIONS.map(card)}</Section>
      </Body>
      {edited ? <QuickActionEditor prompts={prompts} edited={edited} /> : null}
    </Screen>
  );
}
