/*
 * Lists the user's own quick prompts and the built-in templates as cards, and opens the editor on
 * top when one is being edited. A single function draws both kinds of card. Pressing a card
 * unfolds its full prompt, while its pencil hands the action to the shared prompts object, whose
 * store then makes the editor appear.
 */
import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { useStore } from 'zustand';
import { IconButton } from '../../../../design/IconButton.tsx';
import { colour } from '../../../../design/theme.ts';
import { Body } from '../../../components/layout/Body.tsx';
import { Card } from '../../../components/layout/Card.tsx';
import { Header } from '../../../components/layout/Header.tsx';
import { Hint } from '../../../components/layout/Hint.tsx';
import { Screen } from '../../../components/layout/Screen.tsx';
import { Section } from '../../../components/layout/Section.tsx';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { Portrait } from '../../../components/pictures/Portrait.tsx';
import { t } from '../../../i18n/translation.ts';
import { DEFAULT_QUICK_ACTIONS } from '../../../models/quickActions.ts';
import type { QuickAction } from '../../../services/database/QuickActionTable.ts';
import { QuickPrompts, shortenPrompt } from '../../../services/quickprompts/QuickPrompts.ts';
import { QuickActionEditor } from './QuickActionEditor.tsx';

export default function QuickActionsAppScreen({ navigation }: ScreenProps<'QuickActionsAppScreen'>) {
  const [prompts] = useState(() => new QuickPrompts());
  const { actions, edited } = useStore(prompts.state);
  // Holds one card key, so at most one card is unfolded across both lists.
  const [unfolded, setUnfolded] = useState<string>();
  // The function returned here closes the editor when the screen unmounts.
  useEffect(() => {
    prompts.load().catch(console.error);
    return prompts.closeEditor;
  }, [prompts]);

  const card = (known: QuickAction, index: number) => {
    // Both lists count from zero, so the prefix keeps their keys apart: the first cards are "own
    // 0" and "template 0".
    const key = `${known.id ? 'own' : 'template'} ${index}`;
    // Only actions without an id are translated. Texts of saved ones belong to the user and stay
    // as written. The editor receives this translated copy, so a template opens in the interface
    // language.
    const action = known.id ? known : { ...known, title: t(known.title), prompt: t(known.prompt) };
    return (
      <Card
        key={key}
        lead={<Portrait source={prompts.pictureOf(action)} name="" size={44} />}
        title={action.title}
        detail={key === unfolded ? action.prompt : shortenPrompt(action.prompt)}
        onPress={() => setUnfolded(key === unfolded ? undefined : key)}
        end={
          <IconButton
            icon="ph:pencil-simple"
            label={`${t('Edit')} ${action.title}`}
            color={colour.primary}
            onPress={() => void prompts.edit(action)}
          />
        }
      />
    );
  };

  // The card for adding calls the edit method without an action, which sets it apart from the
  // pencils.
  return (
    <Screen picture="characters/davuz_bg.jpg" cover={0.85}>
      <Header
        title={t('Quick Prompts')}
        text={t('Prompts of your own for chats and shared texts')}
        onBack={navigation.goBack}
      />
      <Body>
        <View style={{ gap: 10 }}>
          <Hint>{t('Add your own quick prompts to process text shared to Veyra from other apps.')}</Hint>
          <Card
            adds
            lead="ph:plus"
            title={t('Add Quick Prompt')}
            detail={t('Add a prompt of your own')}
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
