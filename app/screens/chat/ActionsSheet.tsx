import { useStore } from 'zustand';
import { phone } from '../../../phone/ports/phone.ts';
import { TileGrid, type TileProps } from '../../components/controls/Tile.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { BottomSheet } from '../../components/overlays/BottomSheet.tsx';
import { useTranslation } from '../../components/text/Translation.tsx';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

const STOPS = [0.5, 0.8] as const;
/** The screen below has changed by then. */
const TELL_AFTER_MS = 200;

interface Props {
  view: ChatView;
  navigation: ScreenProps<'ChatScreen'>['navigation'];
}

/** What can go with the next message, or with the reply to it. */
export function ActionsSheet({ view, navigation }: Props) {
  const { t } = useTranslation();
  const visible = useStore(view.store, ({ overlay }) => overlay?.kind === 'actions');
  const showsPrompts = useStore(view.store, (state) => state.showsQuickPrompts);
  const hasPrompts = useChat(view, (state) => state.quickPrompts.length > 0);
  const hasInstruction = useChat(view, (state) => state.instruction !== '');
  const busy = useChat(view, ({ phase }) => isModelsTurn(phase));
  const close = () => view.close('actions');

  const toggleQuickPrompts = () => {
    close();
    if (hasPrompts) {
      view.showQuickPrompts(!showsPrompts);
      return;
    }
    navigation.navigate('BrowseAppsScreen', { showApp: 'QuickActionsAppScreen' });
    setTimeout(() => {
      phone.alerts.show(
        t('Quick Prompts'),
        t('This character does not have any quick prompts defined. Please add some in the Quick Prompts mini-app.'),
      );
    }, TELL_AFTER_MS);
  };

  const tiles: TileProps[] = [
    { icon: 'ph:lightning', label: 'Quick Prompts', on: showsPrompts, onPress: toggleQuickPrompts },
    {
      icon: 'ph:note-pencil',
      label: 'Add Instruction',
      on: hasInstruction,
      onPress: () => view.show({ kind: 'instruction' }),
    },
  ];
  return (
    <BottomSheet title={t('Chat Actions')} visible={visible} snapPoints={STOPS} onClose={close}>
      <TileGrid tiles={tiles.map((tile) => ({ ...tile, label: t(tile.label), disabled: busy }))} />
    </BottomSheet>
  );
}
