/*
 * Lets the user edit one memory in a panel, with a ClusterEditor holding the working state. The
 * fields show the editor's store and send each edit back to the editor, so the components here
 * don't change the memory themselves. The editor opens on mount and closes on unmount, and the
 * owner learns the outcome through onSave or onCancel.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, useWindowDimensions, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Icon } from '../../../design/Icon.tsx';
import { IconButton } from '../../../design/IconButton.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space, textScale, type } from '../../../design/theme.ts';
import { Field } from '../../components/controls/Field.tsx';
import { Hint } from '../../components/layout/Hint.tsx';
import { Panel } from '../../components/overlays/Panel.tsx';
import { t } from '../../i18n/translation.ts';
import type { Memory } from '../../services/database/DBMemoryService.ts';
import { ClusterEditor } from '../../services/memory/browser/ClusterEditor.ts';
import type { KnowledgeGraphEdge } from '../../services/memory/browser/readKnowledgeGraph.ts';
import { LTMNetworkGraph } from './graph/LTMNetworkGraph.tsx';

interface Props {
  characterId: string;
  /** Id 0 for a new one. */
  memory: Memory;
  /**
   * Gets the memory that the editor returns from saving, not the one passed in.
   */
  onSave: (memory: Memory) => void;
  onCancel: () => void;
}

/** Edits the summary and the relationships of a memory. */
export function EditClusterModal({ characterId, memory, onSave, onCancel }: Props) {
  // Built from the first memory only. To edit another one, the owner has to mount the modal anew,
  // for example with a key.
  const [editor] = useState(() => new ClusterEditor(memory));
  const { edges, summary, isSaving } = useStore(editor.state);
  // The graph below takes the smallest of 85% of the width, half the height and 480, so a window
  // of 400 by 800 gives 340 and one of 1000 by 700 gives 350.
  const { width, height } = useWindowDimensions();
  useEffect(() => {
    void editor.open();
    return () => void editor.close();
  }, [editor]);
  // Serves the Cancel button only. The panel's own close calls onCancel directly, without a
  // discard.
  const cancel = () => {
    // Not awaited, but started before onCancel, because the owner may unmount the modal there and
    // so close the editor.
    void editor.discard();
    onCancel();
  };
  const save = async () => {
    const saved = await editor.save();
    // A falsy result doesn't reach the owner, so the modal stays open.
    if (saved) onSave(saved);
  };
  return (
    <Panel
      title={t('Editing Cluster')}
      onClose={onCancel}
      actions={
        <>
          <Button share kind="quiet" onPress={cancel}>
            {t('Cancel')}
          </Button>
          <Button share busy={isSaving} onPress={() => void save()}>
            {t('Save')}
          </Button>
        </>
      }
    >
      <View style={styles.form}>
        <LTMNetworkGraph
          characterId={characterId}
          width={Math.min(width * 0.85, height / 2, 480)}
          filterByConvoSummaryId={memory.id}
        />
        <View style={styles.head}>
          <Text as="label" role="heading" style={styles.grow}>
            {t('Edit Relationships')}
          </Text>
          <IconButton
            icon="ph:plus"
            label={t('Add Relationship')}
            color={colour.primary}
            onPress={editor.addRelationship}
          />
        </View>
        {edges.length ? null : (
          <Hint>{t('No memories knowledge graph relationships yet. Create them by ingesting your memories.')}</Hint>
        )}
        {edges.map((edge, row) => (
          <RelationshipRow key={row} editor={editor} edge={edge} row={row} />
        ))}
        <Field
          label={t('Edit Summary')}
          multiline
          placeholder={t('Type a summary here...')}
          value={summary}
          onChangeText={(text) => editor.editSummary(text)}
        />
        {memory.rawText ? (
          <View style={styles.raw}>
            <Text as="label" role="heading">
              {t('Raw Memory')}
            </Text>
            <Text as="note" selectable>
              {memory.rawText}
            </Text>
          </View>
        ) : null}
      </View>
    </Panel>
  );
}

/**
 * The row is the position in edges and the only handle the editor gets, so the list must be
 * rendered in the editor's order.
 */
function RelationshipRow({ editor, edge, row }: { editor: ClusterEditor; edge: KnowledgeGraphEdge; row: number }) {
  // The same element can stand in two places. isLarge is declared further down, which works
  // because it is read only when a row renders.
  const arrow = <Icon name={isLarge ? 'ph:arrow-down' : 'ph:arrow-right'} size={14} color={colour.muted} />;
  // A plain function, not a component: a component defined in here would be a new type in each
  // render, so React would remount the input and typing would lose the focus.
  const field = (label: string, value: string, change: (text: string) => void) => (
    <View style={isLarge ? styles.whole : styles.grow}>
      <Field multiline aria-label={t(label)} value={value} onChangeText={change} style={styles.field} />
    </View>
  );
  // A text scale of exactly 1.3 still puts the fields side by side.
  return (
    <View style={[styles.row, isLarge && styles.column]}>
      {field('Subject', edge.subject, (text) => editor.editRelationshipSubject(row, text))}
      {arrow}
      {field('Relationship', edge.relationship, (text) => editor.editRelationshipRelation(row, text))}
      {arrow}
      {field('Object', edge.object, (text) => editor.editRelationshipObject(row, text))}
      <IconButton
        icon="ph:trash"
        label={t('Delete Relationship')}
        size={18}
        color={colour.muted}
        onPress={() => editor.deleteRelationship(row)}
        style={styles.bin}
      />
    </View>
  );
}

/** For large text, the three fields stand below each other. */
const isLarge = textScale > 1.3;

const styles = StyleSheet.create({
  form: { gap: space.m },
  grow: { flex: 1, minWidth: 0 },
  head: { flexDirection: 'row', alignItems: 'center' },
  row: { flexDirection: 'row', alignItems: 'center', gap: space.xs },
  column: { flexDirection: 'column' },
  whole: { width: '100%' },
  field: { minHeight: 44, paddingHorizontal: space.s, fontSize: type.note.fontSize, lineHeight: type.note.lineHeight },
  bin: { width: 32 },
  raw: { gap: space.s },
});
