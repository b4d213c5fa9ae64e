import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Icon } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import { AppImage } from '../pictures/AppImage.tsx';
import { useAnnouncement } from '../text/useAnnouncement.ts';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

/** Attachments of the next message, and the instruction for its reply. */
export function Attachments({ view }: { view: ChatView }) {
  const { session } = view;
  const image = useChat(view, (state) => state.attachedImage);
  const file = useChat(view, (state) => state.attachedFile);
  const instruction = useChat(view, (state) => state.instruction);
  const isWriting = useStore(view.store, ({ overlay }) => overlay?.kind === 'instruction');
  useAnnouncement(Boolean(image), t('Image'));
  useAnnouncement(Boolean(file), file?.name ?? t('File'));
  if (!image && !file && (!instruction || isWriting)) return null;
  return (
    <View style={styles.row}>
      {instruction && !isWriting ? (
        <Press
          aria-label={`${t('Add Instruction')}: ${instruction}`}
          style={styles.instruction}
          onPress={() => view.show({ kind: 'instruction' })}
        >
          <Icon name="ph:note-pencil" size={18} color={colour.primary} />
          <Text as="note" numberOfLines={1} style={styles.words}>
            {instruction}
          </Text>
        </Press>
      ) : null}
      {image ? <Preview source={image} label="Remove picture" onRemove={() => session.removeImage()} /> : null}
      {file ? (
        <Preview
          source="apps/references/icon.webp"
          name={file.name}
          label="Remove file"
          onRemove={() => session.removeFile()}
        />
      ) : null}
    </View>
  );
}

interface PreviewProps {
  source: string;
  name?: string | null;
  label: string;
  onRemove: () => void;
}

const Preview = ({ source, name, label, onRemove }: PreviewProps) => (
  <View style={styles.preview}>
    <AppImage source={source} ground={colour.greyLine} style={styles.picture} />
    {name ? (
      <Text as="small" numberOfLines={1} style={styles.name}>
        {name}
      </Text>
    ) : null}
    <IconButton
      icon="ph:x"
      label={label}
      size={16}
      hasBackground
      touchMargin={7}
      onPress={onRemove}
      style={styles.remove}
    />
  </View>
);

const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    flexWrap: 'wrap',
    alignItems: 'flex-end',
    gap: space.m,
    paddingHorizontal: space.l,
    paddingBottom: space.s,
  },
  instruction: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.s,
    maxWidth: '100%',
    minHeight: 44,
    paddingHorizontal: space.m,
    borderRadius: radius.m,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
  },
  words: { flexShrink: 1, color: colour.text },
  preview: { width: 100 },
  picture: { width: 100, height: 100, borderRadius: radius.l },
  name: { marginTop: space.xs, textAlign: 'center' },
  remove: { position: 'absolute', top: 4, right: 4, width: 30, height: 30 },
});
