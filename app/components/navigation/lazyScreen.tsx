import { type ComponentType, use, useEffect } from 'react';

/**
 * A screen whose code is loaded on its first visit, or earlier with `preload()`.
 * Unlike React.lazy it never suspends once loaded, so React's 300 ms hold on revealing content doesn't apply.
 */
export function lazyScreen<Props extends object>(load: () => Promise<{ default: ComponentType<Props> }>) {
  let Loaded: ComponentType<Props> | undefined;
  let loading: Promise<void> | undefined;
  /** Gives the error of a failure. React renders the screen again after it: a new load each time would never end. */
  let awaited: Promise<unknown> | undefined;
  const preload = () => {
    loading ??= load().then(
      (module) => {
        Loaded = module.default;
      },
      (error: unknown) => {
        loading = undefined;
        throw error;
      },
    );
    return loading;
  };
  const wait = () => {
    awaited ??= preload().catch((error: unknown) => error);
    return awaited;
  };
  const forget = () => {
    awaited = undefined;
  };
  // biome-ignore lint/correctness/noComponentHookFactories: called once for each screen, at module level.
  function Screen(props: Props) {
    const error = Loaded ? undefined : use(wait());
    return Loaded ? <Loaded {...props} /> : <Failure error={error} onGone={forget} />;
  }
  return Object.assign(Screen, { preload });
}

/** Fails in the error boundary around it. When that renders the screen again, the code is loaded anew. */
function Failure({ error, onGone }: { error: unknown; onGone: () => void }) {
  useEffect(() => onGone, [onGone]);
  useEffect(() => {
    throw error;
  }, [error]);
  return null;
}
