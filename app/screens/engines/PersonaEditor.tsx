/*
 * Edits one persona in a dialog: picture, name and description. The fields write to a draft, and
 * the stored list changes only through `savePersona` or `deletePersona`. A null index keeps the
 * dialog closed. Saving closes it only when `savePersona` reports success, so otherwise the user
 * still has the draft in front of them.
 */
import { useRef } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { colour, glyphOnFill, radius } from '../../../design/theme.ts';
import { Field } from '../../components/controls/Field.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { DOCUMENTS } from '../../config/folders.ts';
import { t } from '../../i18n/translation.ts';
import type { Persona } from '../../models/User.ts';
import type { EngineSettings } from '../../services/engines/EngineSettings.ts';
import { deletePersona, savePersona, selectProfileImage } from '../../services/engines/personas.ts';
import { EditorDialog } from './EditorDialog.tsx';
import { useDraft } from './useDraft.ts';

/**
 * Spread beneath a stored persona, so that a field missing there still has a value. If no persona
 * is stored at the index, the draft is simply this.
 */
const EMPTY: Persona = { name: '', desc: '', profileImg: null };
const PICTURE = 112;

/**
 * The editor stays mounted in its section, and `index` alone opens and closes it.
 */
interface Props {
  settings: EngineSettings;
  /** Index of the persona in the user's list; -1 for a new one, null while the editor is closed. */
  index: number | null;
  onClose: () => void;
}

export function PersonaEditor({ settings, index, onClose }: Props) {
  // `settings.now` is read when the draft is loaded, not subscribed to, so this line doesn't make
  // the dialog follow later changes to the list.
  const [persona, set, keep] = useDraft(index, EMPTY, (at) => ({ ...EMPTY, ...settings.now.personas[at] }));
  // Changes only the draft. The persona itself gets the new picture on saving.
  const pickPicture = async () => {
    const profileImg = await selectProfileImage(settings);
    // Without a result the draft keeps the picture that it had.
    if (profileImg) set({ profileImg });
  };
  // A second tap while the picture is copied must not add the persona twice.
  const saving = useRef(false);
  // `at` comes from the dialog and says which place in the list to write. The draft is taken as it
  // was at the last render.
  const save = async (at: number) => {
    if (saving.current) return;
    // A ref changes at once, whereas a state value would still be false for a second tap that
    // arrives before the next render.
    saving.current = true;
    if (await savePersona(settings, at, persona)) onClose();
    // Released after an unsuccessful save too, so that the user can try again. It is also needed
    // after a successful one, since the component isn't unmounted on closing and the ref would
    // block the next save.
    saving.current = false;
  };
  const { name, desc, profileImg } = persona;

  return (
    <EditorDialog
      icon="ph:user"
      title="Edit Persona"
      index={index}
      onKeep={keep}
      onClose={onClose}
      onSave={save}
      onDelete={(at) => void deletePersona(settings, at)}
    >
      <Press aria-label={t('Change picture')} onPress={pickPicture} style={styles.picture}>
        <AppImage
          source={profileImg?.startsWith('file://') ? profileImg : profileImg && `${DOCUMENTS}/${profileImg}`}
          fallback="default_character_img.jpg"
          style={styles.image}
        />
        <View style={[styles.change, glyphOnFill]}>
          <Icon name="ph:image" size={18} />
        </View>
      </Press>
      <Field label={t('Name')} placeholder={t('Your name')} value={name} onChangeText={(text) => set({ name: text })} />
      <Field
        label={t('Persona')}
        placeholder={t('A short description to let Veyra know who you are')}
        multiline
        value={desc}
        onChangeText={(text) => set({ desc: text })}
      />
      <Hint>
        {t(
          'Characters remember what every persona tells them. Give another person a folder of their own: start Veyra with "npm start -- --data DIR --port N".',
        )}
      </Hint>
    </EditorDialog>
  );
}

/**
 * `picture` and `image` share one size, so the badge at right 0 and bottom 0 sits on the corner of
 * the image's square.
 */
const styles = StyleSheet.create({
  picture: { alignSelf: 'center', width: PICTURE, height: PICTURE },
  image: { width: PICTURE, height: PICTURE, borderRadius: radius.full },
  change: {
    position: 'absolute',
    right: 0,
    bottom: 0,
    width: 36,
    height: 36,
    alignItems: 'center',
    justifyContent: 'center',
    borderRadius: radius.full,
    backgroundColor: colour.primary,
  },
});
