/*
 * Draws what can lie over the scene chat: menu, actions sheet, message editor and lorebook text.
 * The view's store holds one overlay at a time, and its kind decides which of them is visible.
 * Menu and sheet stay mounted and are only switched, while the two dialogs need data from the
 * overlay and are mounted for it.
 */
import { useWindowDimensions } from 'react-native';
import { useStore } from 'zustand';
import { EditMessage } from '../../components/chat/dialogs/EditMessage.tsx';
import { ReferenceContext } from '../../components/chat/dialogs/ReferenceContext.tsx';
import { SettingButton } from '../../components/controls/SettingButton.tsx';
import { TileGrid } from '../../components/controls/Tile.tsx';
import { BottomSheet } from '../../components/overlays/BottomSheet.tsx';
import { Menu } from '../../components/overlays/Menu.tsx';
import { useLastOverlay } from '../../components/overlays/useLastOverlay.ts';
import { t } from '../../i18n/translation.ts';
import { isModelsTurn } from '../../services/chat/turns/ChatPhase.ts';
import type { SceneView } from './SceneView.ts';

/**
 * Below this window height the menu starts at a larger percentage. At full height, 12% of 600 and
 * 9% of 800 both come to 72, so its distance from the top stays similar.
 */
const LOW_WINDOW = 680;
const STOPS = [0.5, 0.8] as const;

/** Menu, sheet and dialogs. */
export function SceneOverlays({ view }: { view: SceneView }) {
  const { chat } = view;
  const { height } = useWindowDimensions();
  const overlay = useStore(view.store, (state) => state.overlay);
  const speaks = useStore(chat.store, (state) => state.speaksResponses);
  const busy = useStore(chat.store, ({ phase }) => isModelsTurn(phase));
  // The dialogs read this instead of overlay, because they still need their text while being
  // hidden. The count serves as the key of EditMessage, so a new count gives an editor with fresh
  // state.
  const last = useLastOverlay(overlay);
  const close = () => view.close('menu');
  // Wraps a menu action so that the menu is told to close before the action starts. The result of
  // act is ignored, including a promise.
  const closing = (act: () => unknown) => () => {
    close();
    act();
  };
  return (
    <>
      <Menu visible={overlay?.kind === 'menu'} onClose={close} top={height < LOW_WINDOW ? '12%' : '9%'}>
        <SettingButton
          name="Share Convo History"
          iconName="ph:export"
          action={closing(() => chat.shareConvoHistory())}
        />
        <SettingButton name="Report a Bug" iconName="ph:bug" borderNone action={closing(() => chat.shareReplLog())} />
      </Menu>
      <BottomSheet
        title={t('Chat Actions')}
        visible={overlay?.kind === 'actions'}
        snapPoints={STOPS}
        onClose={() => view.close('actions')}
      >
        <TileGrid
          tiles={[
            {
              icon: 'ph:speaker-high',
              label: t('Speak Responses'),
              on: speaks,
              disabled: busy,
              // The tile is disabled during the model's turn, so the setting can't be switched
              // here in the middle of a reply.
              onPress: () => chat.toggleTTSMode(),
            },
          ]}
        />
      </BottomSheet>
      {last?.overlay.kind === 'edit' ? (
        <EditMessage
          key={last.count}
          edit={last.overlay}
          visible={last.visible}
          onClose={() => view.close('edit')}
          onSave={(key, edited) => chat.saveMessageEdit(key, edited)}
        />
      ) : null}
      {last?.overlay.kind === 'lorebook' ? (
        <ReferenceContext
          title="Lorebook Context"
          text={last.overlay.text}
          visible={last.visible}
          onClose={() => view.close('lorebook')}
        />
      ) : null}
    </>
  );
}
