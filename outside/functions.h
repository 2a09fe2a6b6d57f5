/* Functions that scripts call by name.
 *
 * The piece names each function's library, its entry and its prototype: a letter for the result, then one for each
 * argument. "LLS" is   Q6_EXPORT int32_t Count(int32_t from, char* text);
 *
 *     B uint8_t    W uint16_t   U uint32_t   F float
 *     C int8_t     I int16_t    L int32_t    D double
 *     S   an argument is a char*: a copy of the text, which may be changed and is gone after the call.
 *         A result is a block (Q6Services) that holds a text with its zero, or null for the empty text.
 *         The player frees the block and keeps at most 30000 characters.
 *     P   an intptr_t. An argument is a text's address as for S, else the number. Of a result the low 32 bits count.
 *     V   no result; as the first argument: no arguments
 *     A   before the arguments: the function first gets a const Q6Context*
 *
 * Arguments that a script leaves out are 0 or the empty text; those that it has too many are dropped.
 *
 * A library may describe its functions itself, for pieces that name no entry or no prototype:
 *
 *     Q6_ALIASES("Count=CountFrom\0" "Beep=@12\0");    the entries of functions that go by other names
 *     Q6_DESCRIBE(COUNT, "", "L", "LS");
 *
 * Q6_DESCRIBE takes, in capitals, the entry's name as the piece has it, else the function's; another library that holds
 * the entry ("": this one); the letter of the result; and those of the arguments ("": no prototype). */
#ifndef Q6_OUTSIDE_FUNCTIONS_H
#define Q6_OUTSIDE_FUNCTIONS_H

#include "library.h"

typedef struct Q6Context {
    uint16_t size;
    Q6Window window; /* the presentation: requests.h says what it can be asked */
    uint16_t reserved[5];
} Q6Context;

#define Q6_ALIASES(lines) Q6_EXPORT const char DLL_HEADER_1[] = lines
#define Q6_DESCRIBE(name, library, result, arguments) \
    Q6_EXPORT const char DLL_HEADER_##name[] = library "\0" result "\0" arguments

#endif
