/*
 * Collects the details needed for sharing and starts either an upload to the hub or an export as a
 * picture. Creator and source belong to the character and go through core.change, whereas the
 * password and the error are set directly on the state. The two actions in the footer take no
 * arguments from here. EditorDialogs shows the steps of an upload, while an export marks its own
 * button as busy.
 */
import { View } from 'react-native';
import { Button } from '../../../../design/Button.tsx';
import { ModernInput } from '../../../components/controls/ModernInput.tsx';
import { Panel } from '../../../components/overlays/Panel.tsx';
import { t } from '../../../i18n/translation.ts';
import { useEditor, useEditorState } from './useEditor.ts';

const CREATOR_HELP =
  'Your character is shared completely anonymously. Use any name you wish to be displayed as the creator.';
const SOURCE_HELP =
  'If your character comes from a TV show, anime, movie, book, or other material, type the name of the source material here.\n\nIf you leave this blank, it will be shown as "Original Character".';
/**
 * The whole help text is the argument of t(), as with the two above, so its wording and the
 * translation have to change together.
 */
const PASSWORD_HELP =
  'This is a unique password that allows you to edit your character in the future. If this is the first time you are uploading this character, this password will be set. In the future, if you wish to edit your own character, you must enter the same password to edit.';

/** Publishes the character on the hub, or exports it as a picture with its card. */
export function ShareDialog() {
  const { core, hub, cards } = useEditor();
  // A zustand setState does not depend on this, so it can be taken out of the store. It merges the
  // given keys and leaves the others as they are.
  const { setState } = core.state;
  const creator = useEditorState((state) => state.creator);
  const source = useEditorState((state) => state.source);
  const editPassword = useEditorState((state) => state.editPassword);
  // Null means no error. The message appears under the password field, the last of the three,
  // whatever it is about, and it goes through t() only when it is set.
  const shareError = useEditorState((state) => state.shareError);
  const isExporting = useEditorState((state) => state.isExporting);
  // Clears the last error as soon as the user edits something, so an old message does not remain
  // beside new input.
  const typed = () => setState({ shareError: null });
  return (
    <Panel
      title={t('Share on the Personalities Hub')}
      onClose={() => setState({ showShareDialog: false })}
      actions={
        <>
          <Button share kind="quiet" icon="ph:share-network" onPress={() => void hub.shareCharacter()}>
            {t('Upload')}
          </Button>
          <Button share busy={isExporting} onPress={() => void cards.exportAsTavernPNG()}>
            {t('Download as TavernPNG')}
          </Button>
        </>
      }
    >
      <View>
        <ModernInput
          label={t('Creator')}
          icon="ph:user"
          placeholder={t('Type your name here')}
          value={creator}
          onChangeText={(text) => {
            // The text and the error are written separately because core.change takes the
            // character's fields and shareError is not one of them. The password below needs just
            // one setState for both.
            core.change({ creator: text });
            typed();
          }}
          infoText={t(CREATOR_HELP)}
          showProgressBar={false}
        />
        <ModernInput
          label={t('Source')}
          icon="ph:book-open"
          placeholder={t('Type the source of your character here')}
          value={source}
          onChangeText={(text) => {
            // An empty source is passed on as it is. The "Original Character" mentioned in the
            // help is not filled in here.
            core.change({ source: text });
            typed();
          }}
          infoText={t(SOURCE_HELP)}
          showProgressBar={false}
        />
        <ModernInput
          label={t('Edit Password')}
          icon="ph:lock"
          placeholder={t('Type your password here')}
          value={editPassword}
          secureTextEntry
          autoComplete="new-password"
          onChangeText={(text) => setState({ editPassword: text, shareError: null })}
          error={shareError && t(shareError)}
          infoText={t(PASSWORD_HELP)}
          showProgressBar={false}
          containerStyle={{ marginBottom: 0 }}
        />
      </View>
    </Panel>
  );
}
