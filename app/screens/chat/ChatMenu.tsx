import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useStore } from 'zustand';
import { colour } from '../../../design/theme.ts';
import type { ChatView } from '../../components/chat/ChatView.ts';
import { useChat } from '../../components/chat/useChat.ts';
import { SettingButton } from '../../components/controls/SettingButton.tsx';
import { Menu } from '../../components/overlays/Menu.tsx';
import type { Character } from '../../models/characters/Character.ts';

const LOW_WINDOW = 680;
/** The menu has faded out by then. */
const INFO_AFTER_MS = 300;

interface Props {
  view: ChatView;
  character: Character;
}

/** Actions for the whole chat and for the selected messages. */
export function ChatMenu({ view, character }: Props) {
  const { session } = view;
  const { height } = useWindowDimensions();
  const visible = useStore(view.store, ({ overlay }) => overlay?.kind === 'menu');
  const selection = useStore(view.store, (state) => state.selection);
  const isDefault = useChat(view, (state) => state.defaultCharacterId === character.id);
  const remembers = useChat(view, (state) => state.enabledApps.includes('LongTermMemoryScreen'));
  const close = () => view.close('menu');
  const closing = (act: () => unknown) => () => {
    close();
    act();
  };
  const showInfo = closing(() => setTimeout(() => view.show({ kind: 'info' }), INFO_AFTER_MS));
  return (
    <Menu visible={visible} onClose={close} top={height < LOW_WINDOW ? '12%' : '7%'}>
      <SettingButton
        name="New Chat From Here"
        iconName="ph:copy"
        borderNone
        action={closing(() => session.duplicateChatSession())}
      />
      <Line />
      {selection ? (
        <SettingButton name="Unselect Messages" iconName="ph:x-square" borderNone action={() => view.stopSelecting()} />
      ) : (
        <SettingButton
          name="Select Multiple Messages"
          iconName="ph:check-square"
          borderNone
          action={() => view.startSelecting()}
        />
      )}
      {selection?.length && remembers ? (
        <SettingButton
          name="Add to Long-term Memory"
          iconName="ph:brain"
          borderNone
          action={() => session.addChatMsgsToLTM(selection)}
        />
      ) : null}
      {selection?.length ? (
        <SettingButton
          name="Delete Selected"
          iconName="ph:trash"
          iconColor={colour.danger}
          textColor={colour.danger}
          borderNone
          action={() => session.deleteSelectedMessages(selection)}
        />
      ) : null}
      <Line />
      <SettingButton
        name="Set as Default"
        iconName={isDefault ? 'ph:star-fill' : 'ph:star'}
        iconColor={isDefault ? colour.gold : colour.text}
        borderNone
        action={() => session.setAsDefaultCharacter()}
      />
      <Line />
      <SettingButton
        name="Import Chat History"
        iconName="ph:download-simple"
        borderNone
        action={() => session.importChatHistory()}
      />
      <SettingButton
        name="Export Convo History"
        iconName="ph:export"
        borderNone
        action={closing(() => session.shareConvoHistory())}
      />
      <Line />
      <SettingButton name="Report a Bug" iconName="ph:bug" borderNone action={closing(() => session.shareReplLog())} />
      <SettingButton name="Show Debug Info" iconName="ph:info" borderNone action={showInfo} />
    </Menu>
  );
}

const Line = () => <View role="separator" style={styles.line} />;

const styles = StyleSheet.create({ line: { height: 1, marginVertical: 4, backgroundColor: colour.border } });
