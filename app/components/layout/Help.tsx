import { useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';

/** Explains a setting. Only two lines are visible until a tap. Screen readers get the whole text. */
export function Help({ children }: { children: string }) {
  const [open, setOpen] = useState(false);
  return (
    <Press onPress={() => setOpen(!open)} aria-expanded={open} style={styles.line}>
      <View style={styles.icon}>
        <Icon name="ph:info" size={16} color={colour.primary} />
      </View>
      <Text as="note" numberOfLines={open ? undefined : 2} style={styles.text}>
        {children}
      </Text>
    </Press>
  );
}

const styles = StyleSheet.create({
  line: { flexDirection: 'row', gap: space.s, paddingBottom: space.s },
  icon: { paddingTop: 2 },
  text: { flex: 1, color: colour.muted },
});
