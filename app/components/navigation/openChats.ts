import { type NavigationState, type PartialState, StackActions } from '@react-navigation/native';

type State = NavigationState | PartialState<NavigationState>;

/**
 * The navigation action that returns to an open chat; undefined if it isn't open. `root` is the state of the drawer.
 */
export function backToChat(root: State | undefined, sessionId: string | undefined) {
  const stack = root?.routes[0]?.state;
  if (!stack?.key || !sessionId) return undefined;
  const at = stack.routes.findLastIndex(({ params }) => sessionOf(params) === sessionId);
  return at < 0 ? undefined : { ...StackActions.pop(stack.routes.length - 1 - at), target: stack.key };
}

export const sessionOf = (params: object | undefined) => (params as { sessionId?: string } | undefined)?.sessionId;
