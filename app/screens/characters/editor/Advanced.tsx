/*
 * The part of the character editor for importing a card and for attaching a voice, reference
 * documents and agents. The sections take the editor from useEditor and read its state through
 * selectors, so they need no props. Buttons don't open dialogs themselves: they set a flag in the
 * state, and the dialog is rendered elsewhere. Documents and agents follow the same pattern, with
 * a button to choose or to create the first one, then a row for each attached item.
 */
import { useNavigation } from '@react-navigation/native';
import { Button } from '../../../../design/Button.tsx';
import { Card } from '../../../components/layout/Card.tsx';
import type { ScreenProps } from '../../../components/navigation/routes.ts';
import { t } from '../../../i18n/translation.ts';
import { agentTexts } from '../../../services/agents/templates/agentTexts.ts';
import { AttachRow } from './AttachRow.tsx';
import { ImageGeneration } from './ImageGeneration.tsx';
import { useEditor, useEditorState } from './useEditor.ts';

/** Import of cards, voice, documents and agents. */
export function Advanced() {
  const { cards } = useEditor();
  return (
    <>
      <Card
        lead="ph:download-simple"
        title={t('Import from Tavern PNG')}
        detail={t('Load character data and image instantly')}
        opens
        onPress={() => void cards.importFromTavernPNG()}
      />
      <Voice />
      <ImageGeneration />
      <References />
      <Agents />
    </>
  );
}

/**
 * Without a chosen voice the button names the default of the device.
 */
function Voice() {
  const { core } = useEditor();
  const voice = useEditorState((state) => state.voice);
  return (
    <>
      <Card
        lead="ph:user-sound"
        title={t('Voice')}
        detail={t(
          "Choose your voice for your character. Voices can be provided by your device or Veyra's apps, such as Piper.",
        )}
      />
      <Button kind="quiet" icon="ph:repeat" onPress={() => core.state.setState({ showVoiceDialog: true })}>
        {voice?.name ?? t('Google/iOS Default')}
      </Button>
    </>
  );
}

/**
 * With documents a, b and c and only the id of b attached, the button reads "1 attached
 * document(s)" and one row follows, for b. With no documents at all, the button leads to creating
 * one instead.
 */
function References() {
  const editor = useEditor();
  const documents = useEditorState((state) => state.availableReferenceDocs);
  const attached = useEditorState((state) => state.referenceDocIds);
  // The filter runs over the documents and not over the ids, so rows keep the order of the
  // documents, and an id without a document gives no row. Each row shown is attached, which is why
  // isAttached is fixed; a press detaches it and the row goes away.
  return (
    <>
      <Card
        lead="ph:file-text"
        title={t('Reference Documents')}
        detail={t('Attach reference documents to your character')}
      />
      {documents.length ? (
        <Button kind="quiet" onPress={() => editor.state.setState({ showReferenceDocsDialog: true })}>
          {attached.length ? `${attached.length} ${t('attached document(s)')}` : t('Select References')}
        </Button>
      ) : (
        <CreateFirstButton app="ReferencesAppScreen">{t('Add your first document')}</CreateFirstButton>
      )}
      {documents
        .filter(({ id }) => attached.includes(id))
        .map((document) => (
          <AttachRow
            key={document.id}
            icon="ph:file-text"
            name={document.originalFilename}
            isAttached
            onPress={() => editor.toggleAttachedReferenceDoc(document.id)}
          />
        ))}
    </>
  );
}

/** Opens the mini-app, or its page in the list of mini-apps if it isn't installed. */
function CreateFirstButton({ app, children }: { app: 'ReferencesAppScreen' | 'AgentsAppScreen'; children: string }) {
  // This component receives no navigation prop, so it takes the object from the context, typed as
  // that of the editor's screen. It has to be rendered inside a navigator.
  const navigation = useNavigation<ScreenProps<'CreateCharacterScreen'>['navigation']>();
  // The name in app does two jobs: it is looked up among the enabled mini-apps and is also the
  // route to open.
  const isInstalled = useEditorState((state) => state.enabledApps.includes(app));
  const open = () =>
    isInstalled ? navigation.navigate(app) : navigation.navigate('BrowseAppsScreen', { showApp: app });
  return (
    <Button kind="quiet" icon="ph:plus" onPress={open}>
      {children}
    </Button>
  );
}

/**
 * Works like References, except that the button shows no count. The displayed name comes from
 * agentTexts, not from the agent itself.
 */
function Agents() {
  const editor = useEditor();
  const agents = useEditorState((state) => state.availableAgents);
  // Holds ids only; the names and rows come from availableAgents.
  const chosen = useEditorState((state) => state.agentIds);
  return (
    <>
      <Card lead="ph:robot" title={t('Agents')} detail={t('Select agents your character can use')} />
      {agents.length ? (
        <Button kind="quiet" onPress={() => editor.state.setState({ showAgentsDialog: true })}>
          {t('Select Agents')}
        </Button>
      ) : (
        <CreateFirstButton app="AgentsAppScreen">{t('Add your first agent')}</CreateFirstButton>
      )}
      {agents
        .filter(({ id }) => chosen.includes(id))
        .map((agent) => (
          <AttachRow
            key={agent.id}
            icon="ph:robot"
            name={agentTexts(agent).name}
            isAttached
            onPress={() => editor.toggleCharacterAgent(agent.id)}
          />
        ))}
    </>
  );
}
