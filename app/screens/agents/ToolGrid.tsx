/*
 * Offers the tools as a grid of icons and passes the pressed one to onChoose.
 */
import { StyleSheet, View } from 'react-native';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, space } from '../../../design/theme.ts';
import { AppIcon } from '../../components/pictures/AppIcon.tsx';
import { t } from '../../i18n/translation.ts';
import type { ITool } from '../../services/agents/tools/ITool.ts';
import { TOOLS } from '../../services/agents/tools/TOOLS.ts';

/**
 * Sorted once, when the module loads, and by the untranslated name, so the order is the same in
 * every language. toSorted returns a copy and leaves TOOLS in its own order. The drop-down of
 * tools in TriggerBox uses this list as well.
 */
export const TOOLS_BY_NAME = TOOLS.toSorted((a, b) => a.name.localeCompare(b.name));

/** All tools, in rows of four, or two at a zoom of 200 %. */
export function ToolGrid({ onChoose }: { onChoose: (tool: ITool) => void }) {
  return (
    <View style={styles.grid}>
      {TOOLS_BY_NAME.map((tool) => (
        <Press key={tool.toolId} onPress={() => onChoose(tool)} style={styles.tool}>
          <AppIcon source={tool.icon} size={48} />
          <Text as="small" boxed style={styles.name}>
            {t(tool.name)}
          </Text>
        </Press>
      ))}
    </View>
  );
}

/**
 * In a grid 400 wide, 25% is 100 and four tools fit in a row. At 200 wide, 25% would be 50, so the
 * minimum of 80 applies and two fit. The cast is there because the style type accepts no max()
 * expression.
 */
const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', rowGap: space.xl, marginHorizontal: -space.s },
  tool: { width: 'max(25%, 80px)' as '25%', alignItems: 'center', gap: space.s, paddingHorizontal: 1 },
  name: { alignSelf: 'stretch', textAlign: 'center', color: colour.text },
});
