/**
 * Forbids casts to text or numbers. Devices and the back end may send something else than expected, for example an
 * object instead of a text, and React throws an error when it renders an object.
 */

const isPrimitiveType = type =>
  ['TSStringKeyword', 'TSNumberKeyword'].includes(type.type) ||
  (type.type === 'TSArrayType' && isPrimitiveType(type.elementType)) ||
  (type.type === 'TSUnionType' && type.types.some(isPrimitiveType));

/**
 * Casts such as `undefined as string | undefined` are allowed: they declare the type of a field with its initial value.
 */
const isInitialValue = value =>
  ['Literal', 'ArrayExpression', 'UnaryExpression'].includes(value.type) || ['undefined', 'NaN'].includes(value.name);

export const uncheckedCast = {
  create: context => ({
    TSAsExpression({ expression, typeAnnotation }) {
      if (isPrimitiveType(typeAnnotation) && !isInitialValue(expression))
        context.report({
          node: typeAnnotation,
          message:
            'A cast checks nothing. Convert values from the back end with asText, and those from devices with parseShortText, parseNumber or itemAt. Declare a type for other values.',
        });
    },
  }),
};
