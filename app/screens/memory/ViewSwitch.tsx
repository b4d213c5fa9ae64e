/*
 * Offers two icon buttons, of which exactly the one matching `view` is highlighted and reported to
 * screen readers as checked.
 */
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { colour, radius } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';

export type MemoryView = 'graph' | 'table';

/**
 * `as const` keeps the names as literal types, so `onChange` accepts them as a MemoryView without
 * a cast.
 */
const VIEWS = [
  { name: 'graph', icon: 'ph:graph', label: 'Graph' },
  { name: 'table', icon: 'ph:list-bullets', label: 'Table' },
] as const;

/**
 * The parent owns the choice: a press only calls `onChange`, and the highlight moves once the new
 * `view` comes back. Pressing the chosen side calls it as well.
 */
interface Props {
  view: MemoryView;
  onChange: (view: MemoryView) => void;
}

/** Graph or table. */
export function ViewSwitch({ view, onChange }: Props) {
  return (
    <View style={styles.box} role="radiogroup" aria-label={t('View')}>
      {VIEWS.map(({ name, icon, label }) => (
        <Press
          key={name}
          role="radio"
          aria-checked={name === view}
          aria-label={t(label)}
          onPress={() => onChange(name)}
          style={[styles.side, name === view && styles.chosen]}
        >
          <Icon name={icon} size={20} color={name === view ? colour.primary : colour.muted} />
        </Press>
      ))}
    </View>
  );
}

const styles = StyleSheet.create({
  box: {
    flexDirection: 'row',
    padding: 3,
    borderRadius: 15,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
  },
  side: { width: 44, height: 36, alignItems: 'center', justifyContent: 'center', borderRadius: radius.m },
  chosen: { backgroundColor: colour.tint },
});
