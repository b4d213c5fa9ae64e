/*
 * Asks for a server address and an optional key, lists the tools found there and makes an agent
 * from the chosen ones. Nearly all state sits in the store of one McpDiscovery: the fields write
 * to it through change, the buttons call discoverTools and createAgent, and the screen redraws
 * from the store. Only the tool whose details are open is kept in the component. Tools are
 * addressed by their position in the list, so selection, row keys and selectTool all have to refer
 * to the same array.
 */
import { useEffect, useState } from 'react';
import { StyleSheet, View } from 'react-native';
import { useStore } from 'zustand';
import { Button } from '../../../design/Button.tsx';
import { Icon } from '../../../design/Icon.tsx';
import { Press } from '../../../design/Press.tsx';
import { Text } from '../../../design/Text.tsx';
import { colour, elevation, radius, space } from '../../../design/theme.ts';
import { Field } from '../../components/controls/Field.tsx';
import { Body } from '../../components/layout/Body.tsx';
import { Header } from '../../components/layout/Header.tsx';
import { Screen } from '../../components/layout/Screen.tsx';
import type { ScreenProps } from '../../components/navigation/routes.ts';
import { AppImage } from '../../components/pictures/AppImage.tsx';
import { t } from '../../i18n/translation.ts';
import { type DiscoveredTool, McpDiscovery } from '../../services/agents/mcp/McpDiscovery.ts';
import { sleep } from '../../services/utils/values.ts';
import { ToolDetailModal } from './ToolDetailModal.tsx';

const URL_NOTE =
  'This tool will connect to the MCP server url you provide to discover available tools and create agents.';
const KEY_NOTE =
  'If your MCP server requires authentication, enter the API key. This will be passed through as a Bearer token in the request headers.';

/** Time to read the alert before the next screen opens. */
const PAUSE_MS = 200;

/** Makes an agent from tools of an MCP server. */
export default function MCPSupportAppScreen({ navigation }: ScreenProps<'MCPSupportAppScreen'>) {
  // The initialiser is passed as a function so that one McpDiscovery is built per mounted screen.
  // With a plain `new McpDiscovery()` as argument, another one would be built and thrown away at
  // each render.
  const [discovery] = useState(() => new McpDiscovery());
  // No selector is given, so any change of the store, each typed character included, renders the
  // whole screen again.
  const { url, token, isBusy, tools, selection } = useStore(discovery.state);
  const [detail, setDetail] = useState<DiscoveredTool>();
  // The effect does nothing on mount and returns stop itself as the cleanup, which runs when the
  // screen unmounts. React calls it without an object in front, so stop must not rely on `this`
  // being set by the call.
  useEffect(() => discovery.stop, [discovery]);
  const createAgent = async () => {
    // A falsy result keeps the user on this screen with the entered values still in the store.
    if (!(await discovery.createAgent())) return;
    await sleep(PAUSE_MS);
    // The user may have gone back during the awaits above. Without the focus check, the agents
    // screen would then open over whatever they had moved on to.
    if (navigation.isFocused()) navigation.navigate('AgentsAppScreen');
  };
  // Submitting either field starts the same discovery as the button. Taps are persisted as
  // "handled" so that a button reacts to the first tap while the keyboard is open, instead of that
  // tap only closing the keyboard.
  return (
    <Screen picture="apps/mcp/thumbnail.jpg" focus="0%" cover={0.85}>
      <Header title={t('MCP Support')} text={t('Discover and create MCP agents')} onBack={navigation.goBack} />
      <Body gap={space.xl} keyboardShouldPersistTaps="handled">
        <Field
          label={t('MCP Server URL')}
          value={url}
          placeholder="https://[server]/[endpoint]"
          hint={t(URL_NOTE)}
          inputMode="url"
          autoCapitalize="none"
          onChangeText={(url) => discovery.change({ url })}
          onSubmitEditing={() => void discovery.discoverTools()}
        />
        <Field
          secureTextEntry
          label={t('Bearer Auth (API Key)')}
          value={token}
          placeholder={t('Leave empty if not required')}
          hint={t(KEY_NOTE)}
          autoComplete="off"
          onChangeText={(token) => discovery.change({ token })}
          onSubmitEditing={() => void discovery.discoverTools()}
        />
        <Button busy={isBusy} onPress={() => void discovery.discoverTools()}>
          {t('Discover Tools')}
        </Button>
        {tools.length ? (
          <>
            <View style={styles.tools}>
              {tools.map((tool, position) => (
                <ToolRow
                  key={position}
                  tool={tool}
                  isSelected={selection.includes(position)}
                  onSelect={() => discovery.selectTool(position)}
                  onOpen={() => {
                    discovery.selectTool(position);
                    // The tool object is stored, not its position, so an open dialog keeps showing
                    // the same tool even if the list is replaced meanwhile.
                    setDetail(tool);
                  }}
                />
              ))}
            </View>
            <Button busy={isBusy} onPress={() => void createAgent()}>
              {t('Create Agent')}
            </Button>
          </>
        ) : null}
      </Body>
      {detail ? <ToolDetailModal tool={detail} onClose={() => setDetail(undefined)} /> : null}
    </Screen>
  );
}

interface RowProps {
  tool: DiscoveredTool;
  /**
   * Worked out by the screen from the tool's position in selection; the row keeps no state of its
   * own.
   */
  isSelected: boolean;
  onSelect: () => void;
  /** Also selects it. */
  onOpen: () => void;
}

/**
 * Two press areas lie side by side: the left one acts as a checkbox, the words open the details.
 * Selecting swaps the tool's picture for a tick, and as neither of these is text, the checkbox
 * needs the name as its aria-label.
 */
function ToolRow({ tool, isSelected, onSelect, onOpen }: RowProps) {
  const name = t(tool.name);
  return (
    <View style={[styles.row, isSelected && styles.selected]}>
      <Press role="checkbox" aria-checked={isSelected} aria-label={name} onPress={onSelect} style={styles.check}>
        {isSelected ? (
          <Icon name="ph:check-circle-fill" size={32} color={colour.good} />
        ) : (
          <AppImage source={tool.icon} style={styles.icon} />
        )}
      </Press>
      <Press onPress={onOpen} style={styles.words}>
        <Text as="label">{name}</Text>
        {tool.description ? (
          <Text as="note" numberOfLines={2}>
            {tool.description}
          </Text>
        ) : null}
      </Press>
    </View>
  );
}

/**
 * The row is at least 64 high with a border of 1 at top and bottom, which leaves 64 - 2 = 62. That
 * is the minimum height of both press areas, so they fill the row without making it taller.
 */
const styles = StyleSheet.create({
  tools: { gap: space.m },
  row: {
    flexDirection: 'row',
    alignItems: 'center',
    minHeight: 64,
    paddingRight: space.l,
    borderRadius: radius.l,
    borderWidth: 1,
    borderColor: colour.hairline,
    backgroundColor: colour.glass,
    ...elevation.card,
  },
  selected: { borderColor: colour.good },
  check: { alignItems: 'center', justifyContent: 'center', width: 60, minHeight: 62 },
  icon: { width: 36, height: 36, borderRadius: radius.s, backgroundColor: 'transparent' },
  words: { flex: 1, justifyContent: 'center', gap: 2, minHeight: 62, paddingVertical: space.s },
});
