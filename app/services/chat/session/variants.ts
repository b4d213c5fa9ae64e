/** In what a chat differs by the screen that shows it. */
export interface VariantRules {
  /** With several engines for the character the user chooses; otherwise the first one serves. */
  offersEngineChoice: boolean;
  /** What is typed outlives the screen. */
  keepsDraft: boolean;
  /** The engine's own sampler preset counts, not only the global settings. */
  usesSamplerPresets: boolean;
  /** A prompt format may switch the system prompt off. */
  mayDropSystemPrompt: boolean;
  /** Memories of what the engine still reads stay out. */
  leavesOutFreshMemories: boolean;
  /** A new chat begins with the last memory whatever the setting says, and also with one not summarised yet. */
  alwaysRemembers: boolean;
  /** All results of the agents go to the model, not only the last one. */
  joinsAgentResults: boolean;
  /** An attachment without a word asks what it is. */
  asksAboutAttachments: boolean;
  playsVideoBackground: boolean;
  /** A notice tells of a reply that ended while the app was out of view. */
  tellsWhenReady: boolean;
  /** The chat history drawer is told when the chat is left. */
  refreshesHistory: boolean;
  /** Seconds, until the engine tells more. */
  loadEstimate: number;
}

export const CHAT_VARIANTS = {
  screen: {
    offersEngineChoice: true,
    keepsDraft: true,
    usesSamplerPresets: true,
    mayDropSystemPrompt: true,
    leavesOutFreshMemories: true,
    alwaysRemembers: false,
    joinsAgentResults: false,
    asksAboutAttachments: false,
    playsVideoBackground: true,
    tellsWhenReady: true,
    refreshesHistory: true,
    loadEstimate: 10,
  },
  overlay: {
    offersEngineChoice: false,
    keepsDraft: false,
    usesSamplerPresets: false,
    mayDropSystemPrompt: false,
    leavesOutFreshMemories: false,
    alwaysRemembers: true,
    joinsAgentResults: true,
    asksAboutAttachments: true,
    playsVideoBackground: false,
    tellsWhenReady: false,
    refreshesHistory: false,
    loadEstimate: 60,
  },
} satisfies Record<string, VariantRules>;
