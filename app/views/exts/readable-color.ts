/** Apps choose one colour for light and dark themes. Mixes it with the colour of the text around it. */
export const readableColor = (color: string): string =>
  `color-mix(in srgb, ${color} 70%, currentColor)`;
