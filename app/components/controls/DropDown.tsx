import { useState } from 'react';
import { FlatList, Modal, Pressable, type Role, StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, radius, shade, space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';

export interface Option<T> {
  label: string;
  value: T;
}

interface Props<T> {
  /** Heading of the list, and label for screen readers. */
  label: string;
  options: readonly Option<T>[];
  value: T | null | undefined;
  /** Shown if nothing is selected. */
  placeholder?: string;
  onChange: (value: T) => void;
}

const ROW = 48;
/** Missing in React Native's types. */
const LISTBOX = 'listbox' as string as Role;

const beginHere = (option: View | null) => option?.focus();

/** Selects one option from a list. */
export function DropDown<T extends string | number>(props: Props<T>) {
  const { label, options, value, placeholder = t('Select item'), onChange } = props;
  const [open, setOpen] = useState(false);
  const close = () => setOpen(false);
  const at = options.findIndex((option) => option.value === value);
  return (
    <>
      <Press role="combobox" aria-label={label} aria-expanded={open} onPress={() => setOpen(true)} style={styles.field}>
        <Text numberOfLines={1} style={[styles.grow, at < 0 && styles.placeholder]}>
          {options[at]?.label ?? placeholder}
        </Text>
        <Icon name="ph:caret-down" size={18} color={colour.muted} />
      </Press>
      <Modal transparent visible={open} animationType="fade" onRequestClose={close} aria-label={label}>
        <Pressable style={styles.backdrop} onPress={close} tabIndex={-1} aria-hidden />
        <View style={styles.middle} pointerEvents="box-none">
          <View style={styles.panel}>
            <Text as="dialog" style={styles.title}>
              {label}
            </Text>
            <FlatList
              role={LISTBOX}
              data={options}
              keyExtractor={(option) => String(option.value)}
              initialNumToRender={Math.max(at + 1, 15)}
              renderItem={({ item }) => (
                <Press
                  ref={item.value === value ? beginHere : undefined}
                  role="option"
                  aria-selected={item.value === value}
                  onPress={() => {
                    close();
                    onChange(item.value);
                  }}
                  style={styles.option}
                >
                  <Text style={[styles.grow, item.value === value && styles.blue]}>{item.label}</Text>
                  {item.value === value ? <Icon name="ph:check-bold" size={18} color={colour.primary} /> : null}
                </Press>
              )}
            />
          </View>
        </View>
      </Modal>
    </>
  );
}

const styles = StyleSheet.create({
  grow: { flex: 1 },
  blue: { color: colour.primary },
  placeholder: { color: colour.muted },
  field: {
    flexDirection: 'row',
    alignItems: 'center',
    gap: space.s,
    minHeight: ROW,
    paddingHorizontal: space.m,
    borderRadius: radius.m,
    backgroundColor: colour.field,
  },
  backdrop: { ...StyleSheet.absoluteFill, backgroundColor: shade(0.7), cursor: 'auto' },
  middle: { flex: 1, alignItems: 'center', justifyContent: 'center', paddingVertical: 48 },
  panel: {
    width: '85%',
    maxWidth: 420,
    maxHeight: '100%',
    paddingVertical: space.l,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.dialog,
    ...elevation.float,
  },
  title: { textAlign: 'center', marginBottom: space.s, marginHorizontal: space.l },
  option: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: ROW,
    paddingVertical: space.s,
    paddingHorizontal: space.xl,
  },
});
