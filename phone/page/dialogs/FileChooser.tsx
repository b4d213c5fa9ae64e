import { useEffect, useState } from 'react';
import { ActivityIndicator, FlatList, StyleSheet, View } from 'react-native';
import { Button } from '../../../design/Button.tsx';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { t } from '../../../design/translation.ts';
import type { MachineFolder } from '../../ports/pageSide.ts';
import { Sheet } from './Sheet.tsx';

interface Props {
  multiple: boolean;
  /** Without a path, the folder in which the last choice ended. */
  list(path?: string): Promise<MachineFolder>;
  /** Paths of the chosen files; none when closed. */
  onChoose(paths: string[]): void;
}

type Entry = MachineFolder['entries'][number];

/** Lets the user choose files where they lie, in the machine's own folders. */
export function FileChooser({ multiple, list, onChoose }: Props) {
  const [path, setPath] = useState<string>();
  const [folder, setFolder] = useState<MachineFolder>();
  const [failure, setFailure] = useState<string>();
  const [chosen, setChosen] = useState<string[]>([]);

  useEffect(() => {
    let current = true;
    list(path).then(
      (found) => {
        if (!current) return;
        setFolder(found);
        setFailure(undefined);
      },
      (error: Error) => current && setFailure(error.message),
    );
    return () => {
      current = false;
    };
  }, [list, path]);

  const press = (entry: Entry) => {
    if (entry.isFolder) setPath(entry.path);
    else if (!multiple) onChoose([entry.path]);
    else if (chosen.includes(entry.path)) setChosen(chosen.filter((other) => other !== entry.path));
    else setChosen([...chosen, entry.path]);
  };
  const parent = folder?.parent;

  return (
    <Sheet title={folder ? nameOf(folder.path) : t('Choose a File')} onClose={() => onChoose([])}>
      {parent ? (
        <Press style={styles.row} aria-label={folderLabel(nameOf(parent))} onPress={() => setPath(parent)}>
          <Icon name="ph:caret-left" size={20} color={colour.primary} />
          <Text numberOfLines={1}>{nameOf(parent)}</Text>
        </Press>
      ) : null}
      {failure ? (
        <Text as="note" style={styles.failure}>
          {failure}
        </Text>
      ) : null}
      {folder ? (
        <FlatList
          key={folder.path}
          data={folder.entries}
          keyExtractor={(entry) => entry.path}
          initialNumToRender={14}
          renderItem={({ item }) => (
            <Row
              entry={item}
              chosen={multiple && !item.isFolder ? chosen.includes(item.path) : undefined}
              onPress={press}
            />
          )}
          ListEmptyComponent={
            <Text as="note" style={styles.empty}>
              {t('Nothing to choose here.')}
            </Text>
          }
          style={styles.list}
        />
      ) : (
        <ActivityIndicator size={36} color={colour.primary} style={styles.list} />
      )}
      {multiple ? (
        <View style={styles.foot}>
          <Button share disabled={!chosen.length} onPress={() => onChoose(chosen)}>
            {chosen.length ? t('Choose ({{count}})', { count: chosen.length }) : t('Choose')}
          </Button>
        </View>
      ) : null}
    </Sheet>
  );
}

interface RowProps {
  entry: Entry;
  /** Undefined if a press doesn't choose it, but opens or takes it. */
  chosen: boolean | undefined;
  onPress(entry: Entry): void;
}

function Row({ entry, chosen, onPress }: RowProps) {
  return (
    <Press
      style={[styles.row, chosen && styles.chosen]}
      aria-pressed={chosen}
      aria-label={entry.isFolder ? folderLabel(entry.name) : undefined}
      onPress={() => onPress(entry)}
    >
      <Icon
        name={entry.isFolder ? 'ph:folder-fill' : chosen ? 'ph:check' : 'ph:file'}
        size={20}
        color={entry.isFolder || chosen ? colour.primary : colour.muted}
      />
      <Text style={styles.name} numberOfLines={1}>
        {entry.name}
      </Text>
      {entry.isFolder ? (
        <Icon name="ph:caret-right" size={18} color={colour.muted} />
      ) : (
        <Text as="small">{sizeText(entry.size)}</Text>
      )}
    </Press>
  );
}

const folderLabel = (name: string) => t('Folder: {{name}}', { name });

const nameOf = (path: string) => path.split(/[/\\]/).findLast(Boolean) ?? t('This Computer');

function sizeText(bytes: number): string {
  const units = ['B', 'kB', 'MB', 'GB', 'TB'];
  const unit = Math.min(Math.floor(Math.log10(Math.max(bytes, 1)) / 3), units.length - 1);
  const size = bytes / 1000 ** unit;
  return `${size.toFixed(unit && size < 10 ? 1 : 0)} ${units[unit]}`;
}

const styles = StyleSheet.create({
  list: { height: 520, flexShrink: 1 },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.m,
    minHeight: 48,
    paddingHorizontal: space.s,
    borderRadius: radius.m,
  },
  chosen: { backgroundColor: colour.tint },
  name: { flex: 1 },
  empty: { padding: space.xl, textAlign: 'center' },
  failure: { padding: space.s, color: colour.error },
  foot: { flexDirection: 'row', paddingTop: space.m },
});
