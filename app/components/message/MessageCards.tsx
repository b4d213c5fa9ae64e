import { type ReactNode, useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { Icon, type IconName } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, radius, space } from '../../../design/theme.ts';
import { t } from '../../i18n/translation.ts';
import type { ITool } from '../../services/agents/tools/ITool.ts';
import { type ToolCallResult, toolCallResult, toolCallSubject } from '../../services/chat/turns/toolCallSubject.ts';
import { LinkService } from '../../services/links/LinkService.ts';
import { tellError } from '../../services/utils/alerts.ts';
import { AppImage } from '../pictures/AppImage.tsx';

interface CardProps {
  icon: IconName | ReactNode;
  title: string;
  children?: ReactNode;
}

const Card = ({ icon, title, children }: CardProps) => (
  <View style={styles.card}>
    <View style={styles.head}>
      {typeof icon === 'string' ? <Icon name={icon as IconName} size={20} color={colour.primary} /> : icon}
      <Text as="strong">{title}</Text>
    </View>
    {children}
  </View>
);

export function ImagePromptCard({ prompt }: { prompt: string }) {
  return (
    <Card icon="ph:image" title={t('Image Generation')}>
      <Text as="note">{prompt}</Text>
    </Card>
  );
}

interface ShownTool extends Pick<ITool, 'name' | 'icon'> {
  /** A server has named it. */
  isForeign?: boolean;
}

/** Shows the tool's name and the beginning of the call. */
export function ToolCallCard({ call }: { call: string }) {
  const [isOpen, setOpen] = useState(false);
  const [tool, setTool] = useState<ShownTool>(UNKNOWN_TOOL);
  useEffect(() => {
    findTool(call).then((found) => found && setTool(found), console.error);
  }, [call]);
  const subject = toolCallSubject(call);
  const result = toolCallResult(call);
  const head = {
    icon: <AppImage source={tool.icon} style={styles.tool} />,
    title: tool.isForeign ? tool.name : t(tool.name),
  };
  if (result) return <DoneCard {...head} result={result} />;
  return (
    <Card {...head}>
      <Press aria-expanded={isOpen} onPress={() => setOpen(!isOpen)} style={styles.call}>
        {subject ? (
          <Text as="note" numberOfLines={2} style={styles.subject}>
            {subject}
          </Text>
        ) : null}
        <Text as="small" numberOfLines={isOpen ? undefined : 1}>
          {call}
        </Text>
      </Press>
    </Card>
  );
}

/** What was set, written or prepared. A press opens it. */
function DoneCard({ result, ...head }: CardProps & { result: ToolCallResult }) {
  const { title, snippet, note, link } = result;
  const Box = link ? Press : View;
  return (
    <Card {...head}>
      <Box {...(link && { onPress: () => void LinkService.openLink(link).catch(tellError) })} style={styles.call}>
        <Text as="note" numberOfLines={2} style={styles.subject}>
          {title}
        </Text>
        <Text as="note">{snippet}</Text>
        {note ? <Text as="small">{note}</Text> : null}
      </Box>
    </Card>
  );
}

const UNKNOWN_TOOL = { name: 'MCP Tool Call', icon: 'apps/mcp/icon.webp' };

async function findTool(call: string): Promise<ShownTool | undefined> {
  const name = /^\s*{.*?"name"\s*:\s*"([^"]+)"/s.exec(call)?.[1];
  if (!name) return undefined;
  const { findCalledTool } = await import('../../services/agents/tools/TOOLS.ts');
  return findCalledTool(name) ?? { ...UNKNOWN_TOOL, name, isForeign: true };
}

/** The character's status record: one row for each value. */
export function StatusCard({ status }: { status: ReadonlyMap<string, string> }) {
  return (
    <Card icon="ph:chart-bar" title={t('Status Update')}>
      {[...status].map(([key, value], index) => (
        <View key={key} style={[styles.pair, index > 0 && styles.divided]}>
          <Text as="note" style={styles.key}>
            {key}
          </Text>
          <Text as="note" style={styles.value}>
            {value}
          </Text>
        </View>
      ))}
    </Card>
  );
}

const styles = StyleSheet.create({
  card: { gap: space.xs, padding: 14, borderRadius: radius.l, backgroundColor: colour.glass },
  head: { flexDirection: 'row', alignItems: 'center', gap: space.s, marginBottom: 2 },
  tool: { width: 20, height: 20, borderRadius: 6 },
  call: { gap: space.xs },
  subject: { color: colour.text },
  pair: { flexDirection: 'row', gap: space.m, paddingVertical: 6 },
  divided: { borderTopWidth: 1, borderTopColor: colour.border },
  key: { flex: 1, color: colour.muted },
  value: { flex: 2, color: colour.text },
});
