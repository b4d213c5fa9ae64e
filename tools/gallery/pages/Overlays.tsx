import { useEffect, useState } from 'react';
import { View } from 'react-native';
import { ActionRow } from '../../../app/components/controls/ActionRow.tsx';
import { SearchField } from '../../../app/components/controls/SearchField.tsx';
import { SettingButton } from '../../../app/components/controls/SettingButton.tsx';
import { TileGrid } from '../../../app/components/controls/Tile.tsx';
import { Header } from '../../../app/components/layout/Header.tsx';
import { Screen } from '../../../app/components/layout/Screen.tsx';
import { BottomSheet } from '../../../app/components/overlays/BottomSheet.tsx';
import { Menu } from '../../../app/components/overlays/Menu.tsx';
import { Panel } from '../../../app/components/overlays/Panel.tsx';
import { UninterruptibleProcessingBottomSheet } from '../../../app/components/overlays/UninterruptibleProcessingBottomSheet.tsx';
import { Button } from '../../../design/Button.tsx';
import { Dialog } from '../../../design/Dialog.tsx';
import { Text } from '../../../design/Text.tsx';
import type { AlertButton } from '../../../phone/ports/alerts.ts';
import { phone } from '../../../phone/ports/phone.ts';

const KINDS = ['sheet', 'dialog', 'panel', 'menu', 'alert', 'operation'] as const;

const ANSWERS: AlertButton[] = [
  { text: 'Cancel', style: 'cancel' },
  { text: 'Delete', style: 'destructive' },
];

/** What lies over a screen: `?open=dialog` and the like shows one at once. */
export function Overlays() {
  const [open, setOpen] = useState(new URLSearchParams(location.search).get('open'));
  const [speaks, setSpeaks] = useState(true);
  const close = () => setOpen(null);
  useEffect(() => {
    if (open !== 'alert') return;
    void phone.alerts.show('Delete this chat?', 'It will be gone for good.', ANSWERS).then(() => setOpen(null));
  }, [open]);
  return (
    <Screen picture="characters/isabella_bg.jpg" cover={0.7}>
      <Header title="Overlays" onBack={close} />
      <View style={{ padding: 20, gap: 16 }}>
        {KINDS.map((kind) => (
          <Button key={kind} kind="quiet" onPress={() => setOpen(kind)}>
            {kind}
          </Button>
        ))}
      </View>
      <BottomSheet title="Chat Actions" visible={open === 'sheet'} snapPoints={[0.5, 0.8]} onClose={close}>
        <TileGrid
          tiles={[
            { icon: 'ph:image', label: 'Image' },
            { icon: 'ph:lightning', label: 'Quick Prompts', disabled: true },
            { icon: 'ph:speaker-high', label: 'Speak Responses', on: speaks, onPress: () => setSpeaks(!speaks) },
          ]}
        />
      </BottomSheet>
      <Dialog
        icon="ph:note-pencil"
        title="Add Instruction"
        visible={open === 'dialog'}
        onClose={close}
        actions={
          <>
            <Button kind="quiet" share onPress={close}>
              Cancel
            </Button>
            <Button share onPress={close}>
              Save
            </Button>
          </>
        }
      >
        <Text>Its content may be anything.</Text>
      </Dialog>
      <Menu visible={open === 'menu'} onClose={close}>
        <SettingButton name="New Chat From Here" iconName="ph:copy" action={close} />
        <SettingButton name="Export Convo History" iconName="ph:export" action={close} disabled />
        <SettingButton
          name="Delete"
          iconName="ph:trash"
          textColor="tomato"
          iconColor="tomato"
          action={close}
          borderNone
        />
      </Menu>
      <Panel
        title="Select Voice"
        visible={open === 'panel'}
        onClose={close}
        top={<SearchField value="" onChangeText={close} placeholder="Search" />}
        actions={
          <Button share onPress={close}>
            Done
          </Button>
        }
      >
        {Array.from({ length: 40 }, (_, i) => (
          <ActionRow key={i} lead="ph:user-sound" label={`Voice ${i + 1}`} onPress={close} />
        ))}
      </Panel>
      {open === 'operation' ? <UninterruptibleProcessingBottomSheet status="Copying chats 3/12..." /> : null}
    </Screen>
  );
}
