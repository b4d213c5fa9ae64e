// Adds styles and properties of browsers to React Native's types. Values of existing properties (`position: 'fixed'`)
// can't be added. Use HTML elements for these.
import type { KeyboardEvent } from 'react';
import 'react-native';

/**
 * Steps by percentage, such as `'50%': { opacity: 0.5 }`. The names `from` and `to` and other
 * style properties are type errors.
 */
type Frames = Record<`${number}%`, Pick<import('react-native').ViewStyle, 'opacity' | 'transform'>>;

/**
 * The imports above make this file a module, so this block is merged with React Native's own
 * types. Without an import it would declare the module anew.
 */
declare module 'react-native' {
  interface ViewStyle {
    animationDuration?: string;
    animationIterationCount?: number | 'infinite';
    animationKeyframes?: Frames;
    animationTimingFunction?: string;
    backdropFilter?: string;
    backgroundImage?: string;
    /** `content` makes a field as high as its text. */
    fieldSizing?: 'content' | 'fixed';
    maskImage?: string;
    overflowWrap?: 'normal' | 'anywhere' | 'break-word';
    overscrollBehavior?: 'auto' | 'contain' | 'none';
    overscrollBehaviorX?: 'auto' | 'contain' | 'none';
    scrollMarginBottom?: number;
    scrollSnapAlign?: 'none' | 'start' | 'center' | 'end';
    scrollSnapStop?: 'normal' | 'always';
    /**
     * Goes on the scrolling container and names the axis and the strictness together. The children
     * need `scrollSnapAlign`, or there is nothing to snap to.
     */
    scrollSnapType?: 'none' | 'x mandatory' | 'x proximity' | 'y mandatory' | 'y proximity';
    touchAction?: 'auto' | 'none' | 'pan-x' | 'pan-y' | 'pan-down' | 'manipulation';
    transitionDelay?: string;
    transitionDuration?: string;
    transitionProperty?: string;
    transitionTimingFunction?: string;
    visibility?: 'visible' | 'hidden';
    WebkitTouchCallout?: 'default' | 'none';
  }

  // React Native's TextStyle extends ViewStyle, so texts accept the additions above too.
  interface TextStyle {
    caretColor?: string;
    textOverflow?: 'clip' | 'ellipsis';
    unicodeBidi?: 'normal' | 'plaintext';
    wordBreak?: 'normal' | 'break-all' | 'break-word';
  }

  interface ViewProps {
    'aria-describedby'?: string;
    'aria-invalid'?: boolean;
    'aria-pressed'?: boolean;
    /** `data-` attributes. */
    dataSet?: Record<string, string | number | boolean | undefined>;
    /**
     * The event is React's, imported above, and not the global DOM type of the same name.
     */
    onKeyDown?(event: KeyboardEvent): void;
  }

  interface TextInputProps {
    dir?: 'ltr' | 'rtl' | 'auto';
  }

  interface TextProps {
    href?: string;
    /**
     * Attributes for the link that react-native-web renders when `href` is set.
     */
    hrefAttrs?: { target?: string; rel?: string; download?: boolean };
  }
}
