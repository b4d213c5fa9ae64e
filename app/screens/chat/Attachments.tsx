import { StyleSheet, View } from 'react-native';
import { IconButton } from '../../components/controls/IconButton.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { Text } from '../../components/text/Text.tsx';
import { radius, space } from '../../components/theme/theme.ts';
import type { ChatView } from './ChatView.ts';
import { useChat } from './useChat.ts';

/** What goes with the next message. */
export function Attachments({ view }: { view: ChatView }) {
  const { session } = view;
  const image = useChat(view, (state) => state.attachedImage);
  const file = useChat(view, (state) => state.attachedFile);
  if (!image && !file) return null;
  return (
    <View style={styles.row}>
      {image ? <Preview source={image} label="Remove picture" onRemove={() => session.attachImage(null)} /> : null}
      {file ? (
        <Preview
          source="apps/references/icon.webp"
          name={file.name}
          label="Remove file"
          onRemove={() => session.attachFile(null)}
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
    <AppImage source={source} style={styles.picture} />
    {name ? (
      <Text as="small" numberOfLines={1} style={styles.name}>
        {name}
      </Text>
    ) : null}
    <IconButton icon="ph:x" label={label} size={16} backed reach={7} onPress={onRemove} style={styles.remove} />
  </View>
);

const styles = StyleSheet.create({
  row: { flexDirection: 'row', gap: space.m, paddingHorizontal: space.l, paddingBottom: space.s },
  preview: { width: 100 },
  picture: { width: 100, height: 100, borderRadius: radius.l },
  name: { marginTop: space.xs, textAlign: 'center' },
  remove: { position: 'absolute', top: 4, right: 4, width: 30, height: 30 },
});
