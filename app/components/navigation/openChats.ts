import { type NavigationState, type PartialState, StackActions } from '@react-navigation/native';

type State = NavigationState | PartialState<NavigationState>;

/** Leads back to the chat with this id, whatever lies over it. Nothing when it isn't open. `root` holds the drawer. */
export function backToChat(root: State | undefined, sessionId: string | undefined) {
  const stack = root?.routes[0]?.state;
  if (!stack?.key || !sessionId) return undefined;
  const at = stack.routes.findLastIndex(({ params }) => sessionOf(params) === sessionId);
  return at < 0 ? undefined : { ...StackActions.pop(stack.routes.length - 1 - at), target: stack.key };
}

export const sessionOf = (params: object | undefined) => (params as { sessionId?: string } | undefined)?.sessionId;
