/*
 * Lists the character's emotions as a grid of tiles and offers to fill them from a ZIP file. The
 * grid is derived from the expressions in the state, so an import or a change in a tile shows up
 * here without further wiring.
 */
import { StyleSheet, View } from 'react-native';
import { Button } from '../../../../design/Button.tsx';
import { space } from '../../../../design/theme.ts';
import { Panel } from '../../../components/overlays/Panel.tsx';
import { t } from '../../../i18n/translation.ts';
import { ExpressionCell } from './ExpressionCell.tsx';
import { useEditor, useEditorState } from './useEditor.ts';

export function ExpressionsDialog() {
  const { core, expressions } = useEditor();
  // The keys decide which tiles exist. An emotion whose picture is empty still gets its tile as
  // long as its key is present.
  const pictures = useEditorState((state) => state.expressions);
  return (
    <Panel title={t('Set Character Expressions')} onClose={() => core.state.setState({ showExpressionsDialog: false })}>
      <Button kind="quiet" icon="ph:download-simple" onPress={() => void expressions.importExpressionsFromZip()}>
        {t('Import from ZIP')}
      </Button>
      <View style={styles.grid}>
        {Object.entries(pictures).map(([name, picture]) => (
          <ExpressionCell key={name} name={name} picture={picture} />
        ))}
      </View>
    </Panel>
  );
}

/**
 * The negative margin cancels the outer half of the tiles' padding, so the grid lines up with the
 * button above it.
 */
const styles = StyleSheet.create({
  grid: { flexDirection: 'row', flexWrap: 'wrap', margin: -space.s / 2, marginTop: space.s },
});
