import { phone } from '../../../../phone/ports/phone.ts';
import { APP_DATA_PATH, DOCUMENTS } from '../../../config/folders.ts';
import { DEFAULT_PERSONA, type InferenceSettings } from '../../../models/User.ts';
import type { ChatHistoryEntry, ChatHistoryGroup } from '../../database/ChatTables.ts';
import type { Database } from '../../database/Database.ts';
import type { QuickAction } from '../../database/SmallTables.ts';
import { UserService } from '../../settings/UserService.ts';
import { type TranslateLLMSettings, UserSettingKey } from '../../settings/UserSettingKey.ts';
import { UserSettingsService } from '../../settings/UserSettingsService.ts';
import { messageOf } from '../../utils/errors.ts';
import { areObjectsEqual } from '../../utils/values.ts';
import { buildCharacterPrompt, buildUserDescription } from '../prompts/promptTexts.ts';
import { chatImageAddress } from './chatImages.ts';
import type { Draft } from './Draft.ts';
import { disposeHelpers } from './disposeHelpers.ts';
import { PAGE_SIZE } from './olderMessages.ts';
import type { SessionCore } from './SessionCore.ts';
import type { SessionEngine } from './SessionEngine.ts';
import { storeSession } from './storeSession.ts';
import type { TurnTaking } from './TurnTaking.ts';

const NO_TRANSLATION_MODELS =
  'You have enabled the Offline Translator mini-app in Veyra but have not downloaded any translation models. If you do not request to use this feature, please remove the Offline Translator mini-app.';

/** From the wish to chat to an engine that starts. The stored messages show first. */
export class Opening {
  constructor(
    private readonly core: SessionCore,
    private readonly draft: Draft,
    private readonly engine: SessionEngine,
    private readonly turnTaking: TurnTaking,
  ) {}

  /** The engines among which the user may choose. */
  async findEngines(): Promise<InferenceSettings[]> {
    const found = await UserSettingsService.getInferenceSettings(this.core.params.character.id);
    return found
      .map((settings) => ({ ...settings, persona: settings.persona ?? DEFAULT_PERSONA }))
      .filter((settings, index, all) => all.findIndex((other) => areObjectsEqual(settings, other)) === index);
  }

  async init(inferenceSettings: InferenceSettings): Promise<void> {
    const { core } = this;
    core.set({ inferenceSettings, engineChoices: [] });
    try {
      const database = await core.database();
      const group = await this.showChat(database);
      if (core.isClosed) return;
      await storeSession(core, database, group?.roleplayId);
      core.isStored = true;
      await this.prepareHelpers();
    } catch (error) {
      core.set({ engineError: messageOf(error) });
      core.alert('Error starting chat', error);
      return;
    }
    if (core.isClosed) disposeHelpers(core);
    else await this.engine.startRepl();
  }

  /** Everything that is read before anything is seen is read at once. */
  private async showChat(database: Database): Promise<ChatHistoryGroup | null> {
    const { core } = this;
    const { sessionId, character } = core.params;
    const [group, page, unsent, actions, settings, enabledApps, defaultCharacterId, enterKeySends] = await Promise.all([
      database.findChatHistoryGroupBySessionId(sessionId),
      database.findChatHistoryBySessionId(sessionId, 0, null, PAGE_SIZE),
      this.draft.read(),
      database.getAllQuickActions(),
      UserSettingsService.getMultipleSettings(LOOKS),
      UserSettingsService.getEnabledApps(),
      UserService.getDefaultCharIdSetting(),
      UserService.getEnterKeyToSendMsg(),
    ]);
    this.takeStored(group);
    core.haptics = settings[UserSettingKey.CHAT_HAPTICS];
    const { profileImg } = core.persona;
    const newest = page.at(-1);
    const unanswered = newest?.characterId === 'user' ? newest : undefined;
    core.set({
      chatName: core.params.chatName,
      displayPrompt: core.params.displayPrompt,
      entries: (unanswered ? page.slice(0, -1) : page).map((entry) => core.toMessage(entry)).reverse(),
      hasOlder: page.length === PAGE_SIZE,
      quickPrompts: this.quickPromptsOf(actions, defaultCharacterId),
      keepScrollAtBottom: settings[UserSettingKey.KEEP_CHAT_SCROLL_AT_BOTTOM],
      userImage: profileImg ? `file://${DOCUMENTS}/${profileImg}` : null,
      enabledApps,
      defaultCharacterId,
      enterKeySends,
    });
    this.turnTaking.setBackground(character.chatBackgroundImage);
    if (enabledApps.includes('WallpaperAppScreen')) this.decorate(settings);
    await this.fillField(database, unanswered, unsent);
    return group;
  }

  /** What a stored chat began with stays, whatever opens it now: also the time in its greeting. */
  private takeStored(group: ChatHistoryGroup | null): void {
    const { core } = this;
    const { params } = core;
    const greeting = (group ? group.overrideGreeting : params.greeting) || params.character.charCard.data.first_mes;
    const displayPrompt = group ? group.displayPrompt : params.displayPrompt;
    const overrideScene = group ? group.overrideScene : params.overrideScene;
    core.params = {
      ...params,
      chatName: group?.name ?? params.chatName,
      greeting: greeting ? core.fill(greeting) : null,
      displayPrompt: displayPrompt && core.fill(displayPrompt),
      overrideScene,
      prompt:
        overrideScene && overrideScene !== params.overrideScene
          ? `${buildUserDescription()}\n\n${buildCharacterPrompt(params.character, overrideScene)}`
          : params.prompt,
    };
  }

  /** A message that was never answered goes back to where it was typed: first kept as unsent, then taken out. */
  private async fillField(
    database: Database,
    unanswered: ChatHistoryEntry | undefined,
    unsent: { text: string; image: string | null },
  ): Promise<void> {
    const { core, draft } = this;
    let open = unsent;
    if (unanswered) {
      const { id, displayMsg, message, imgPath } = unanswered;
      const image = imgPath && chatImageAddress(imgPath);
      open = await draft.putInFront({ text: displayMsg ?? message, image }, unsent);
      await database.deleteChatHistoryById(id);
    }
    const { inputText } = core.state;
    if (inputText) draft.hide(open.text === inputText ? '' : open.text);
    core.set({ inputText: inputText || open.text, attachedImage: core.state.attachedImage ?? open.image });
  }

  private quickPromptsOf(actions: QuickAction[], defaultCharacterId: string): QuickAction[] {
    const { character, examplePrompts } = this.core.params;
    const own = actions.filter(({ characterId }) => (characterId ?? defaultCharacterId) === character.id);
    if (own.length) return own;
    return examplePrompts.map((prompt, index) => ({
      id: -Date.now() - index,
      title: prompt,
      prompt,
      instructions: null,
      characterId: character.id,
    }));
  }

  /** The wallpaper and the colours that the user chose for it. */
  private decorate(settings: Awaited<ReturnType<typeof readLooks>>): void {
    const body = settings[UserSettingKey.CHAT_TEXT_COLOUR];
    const emphasis = settings[UserSettingKey.CHAT_TEXT_ACCENT_COLOUR];
    this.core.set({
      userColours: { body, emphasis },
      characterColours: { body: settings[UserSettingKey.CHAT_TEXT_CHAR_COLOUR] ?? body, emphasis },
      coverOpacity: settings[UserSettingKey.CHAT_BG_COVER_OPACITY],
    });
    phone.files.list(`${APP_DATA_PATH}/wallpaper`).then(
      ([first]) => {
        if (first) this.turnTaking.setBackground(`file://${first.path}`);
      },
      (error) => console.warn('The wallpaper was not found:', error),
    );
  }

  private async prepareHelpers(): Promise<void> {
    const { core } = this;
    const { enabledApps } = core.state;
    const { type, agentIds } = core.params.character;
    if (core.services.createAgents && enabledApps.includes('AgentsAppScreen')) {
      const scrapeWebpage = (address: string) => phone.pages.read(address, { waitMs: WAIT_FOR_PAGE_MS });
      const ids = type === 'assistant' ? null : (agentIds ?? []);
      core.helpers.agents = await core.services.createAgents(scrapeWebpage, ids);
    }
    if (enabledApps.includes('TranslatorAppScreen')) {
      const settings = await UserSettingsService.getSetting(UserSettingKey.TRANSLATE_LLM_SETTINGS);
      if (settings) await this.prepareTranslators(settings);
    }
  }

  private async prepareTranslators({ fromLang, modelLang, toLang }: TranslateLLMSettings): Promise<void> {
    const { core } = this;
    try {
      core.helpers.userTranslator = await core.services.createTranslator?.(`${fromLang}-${modelLang}`);
      core.helpers.replyTranslator = await core.services.createTranslator?.(`${modelLang}-${toLang}`);
    } catch (error) {
      const isMissing = messageOf(error).includes('not downloaded');
      core.alert('Error initializing translator', isMissing ? NO_TRANSLATION_MODELS : error);
    }
  }
}

/** After a web page has loaded, its scripts may still write. */
const WAIT_FOR_PAGE_MS = 5000;

const LOOKS = [
  UserSettingKey.CHAT_HAPTICS,
  UserSettingKey.KEEP_CHAT_SCROLL_AT_BOTTOM,
  UserSettingKey.CHAT_TEXT_COLOUR,
  UserSettingKey.CHAT_TEXT_ACCENT_COLOUR,
  UserSettingKey.CHAT_TEXT_CHAR_COLOUR,
  UserSettingKey.CHAT_BG_COVER_OPACITY,
] as const;

const readLooks = () => UserSettingsService.getMultipleSettings(LOOKS);
