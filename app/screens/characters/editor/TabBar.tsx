import { StyleSheet, View } from 'react-native';
import { Press } from '../../../../design/Press.tsx';
import { Text } from '../../../../design/Text.tsx';
import { colour, motion, onPicture, space } from '../../../../design/theme.ts';
import { HorizontalScroller } from '../../../components/layout/HorizontalScroller.tsx';
import { useIsNarrow } from '../../../components/layout/useIsNarrow.ts';
import { t } from '../../../i18n/translation.ts';
import { EDITOR_TABS } from '../../../services/characters/editor/CharacterEditorState.ts';
import { useEditor, useEditorState } from './useEditor.ts';

const LONG_LABEL = 113;

export function TabBar() {
  const { core } = useEditor();
  const activeTab = useEditorState((state) => state.activeTab);
  const tabs = (
    <View style={styles.all}>
      <View role="tablist" style={styles.tabs}>
        {EDITOR_TABS.map((tab) => (
          <Press
            key={tab}
            role="tab"
            aria-selected={tab === activeTab}
            onPress={() => core.showTop(tab)}
            style={styles.tab}
          >
            <Text boxed numberOfLines={1} style={[onPicture, tab === activeTab ? styles.current : styles.other]}>
              {t(tab)}
            </Text>
          </Press>
        ))}
      </View>
      <View style={[styles.bar, { transform: [{ translateX: `${100 * EDITOR_TABS.indexOf(activeTab)}%` }] }]} />
    </View>
  );
  return useIsNarrow() ? <HorizontalScroller>{tabs}</HorizontalScroller> : tabs;
}

const styles = StyleSheet.create({
  all: { minWidth: LONG_LABEL * EDITOR_TABS.length },
  tabs: { flexDirection: 'row', marginTop: space.s },
  tab: { flex: 1, alignItems: 'center', justifyContent: 'center', minHeight: 44 },
  current: { fontWeight: '700' },
  other: { color: colour.secondaryText },
  bar: {
    width: '33.34%',
    height: 3,
    borderRadius: 2,
    backgroundColor: colour.primary,
    transitionProperty: 'transform',
    transitionDuration: `${motion.fade}ms`,
    transitionTimingFunction: motion.curve,
  },
});
