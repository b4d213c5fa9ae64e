/*
 * Draws one document as a checkbox row whose tick state comes entirely from its parent. A press
 * only tells the editor to toggle the id, and the row looks different once the parent passes a new
 * isAttached.
 */
import { StyleSheet } from 'react-native';
import { Press } from '../../../components/controls/Press.tsx';
import { Icon } from '../../../components/pictures/Icon.tsx';
import { Text } from '../../../components/text/Text.tsx';
import { colour, radius, space } from '../../../components/theme/theme.ts';
import type { ReferenceDocument } from '../../../services/database/DBReferenceService.ts';
import { useEditor } from './useEditor.ts';

/** A press attaches the document to the character, or detaches it. */
export function DocumentRow({ document, isAttached }: { document: ReferenceDocument; isAttached: boolean }) {
  // The row keeps no state of its own, so the checkbox role, the icon and the border cannot
  // disagree about whether the document is attached.
  const editor = useEditor();
  return (
    <Press
      role="checkbox"
      aria-checked={isAttached}
      aria-label={document.originalFilename}
      onPress={() => editor.toggleAttachedReferenceDoc(document.id)}
      style={[styles.row, isAttached && styles.attached]}
    >
      <Icon name="ph:file-text" size={20} color={isAttached ? colour.good : colour.muted} />
      <Text style={styles.name}>{document.originalFilename}</Text>
    </Press>
  );
}

/**
 * The border has its full width even when transparent. Attaching changes just its colour, so the
 * content does not shift by 1.5.
 */
const styles = StyleSheet.create({
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: 52,
    paddingVertical: space.s,
    paddingHorizontal: space.l,
    borderRadius: radius.m,
    borderWidth: 1.5,
    borderColor: 'transparent',
    backgroundColor: colour.field,
  },
  attached: { borderColor: colour.good },
  name: { flex: 1 },
});
