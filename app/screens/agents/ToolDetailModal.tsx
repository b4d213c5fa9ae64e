/*
 * Shows what a tool does and which parameters it takes, for reading only. The dialog has no open
 * flag: the caller mounts it to open it and unmounts it when onClose is called.
 */
import { StyleSheet, View } from 'react-native';
import { Dialog } from '../../../design/Dialog.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { Tag } from '../../components/layout/Tag.tsx';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { t } from '../../i18n/translation.ts';
import type { ITool } from '../../services/agents/tools/ITool.ts';

interface Props {
  /**
   * Only these four fields are needed, so any object that has them fits, such as a tool just
   * discovered on a server.
   */
  tool: Pick<ITool, 'icon' | 'name' | 'description' | 'parameters'>;
  onClose: () => void;
}

/** A tool's description and parameters. */
export function ToolDetailModal({ tool, onClose }: Props) {
  const { icon, name, description, parameters } = tool;
  // Has to be an object, if only an empty one, since Object.entries throws on null and undefined.
  // With no entries, a note takes the place of the rows.
  const rows = Object.entries(parameters);
  // A null or undefined parameter text becomes an empty string; String alone would print "null" or
  // "undefined". A 0 or false is kept and printed.
  return (
    <Dialog title={name} icon={<AppImage source={icon} style={styles.icon} />} onClose={onClose}>
      <View style={styles.content}>
        <Text as="note">{description}</Text>
        <View style={styles.parameters}>
          <Text as="strong">{t('Parameters')}</Text>
          {rows.length ? null : <Text as="note">{t('This tool does not require any parameters.')}</Text>}
          {rows.map(([key, text]) => (
            <View key={key} style={styles.parameter}>
              <Tag>{key}</Tag>
              <Text as="note">{String(text ?? '')}</Text>
            </View>
          ))}
        </View>
      </View>
    </Dialog>
  );
}

const styles = StyleSheet.create({
  icon: { width: 70, height: 70, borderRadius: radius.l, backgroundColor: 'transparent' },
  content: { gap: space.l },
  parameters: { gap: space.m, padding: space.l, borderRadius: radius.m, backgroundColor: colour.raised },
  parameter: { alignItems: 'flex-start', gap: space.xs },
});
